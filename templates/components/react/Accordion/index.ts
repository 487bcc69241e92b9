export type {
  AccordionContentProps,
  AccordionItemProps,
  AccordionProps,
  AccordionTriggerProps,
} from './Accordion';
export { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from './Accordion';
