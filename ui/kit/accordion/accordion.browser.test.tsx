/*
 * Drives the accordion in a real browser as a user would and reads the result from the DOM: which
 * panels are not hidden, where the focus is and what the trigger's attributes say. The first test
 * is one chain, in which each step starts from the panel the last one left open.
 */
import type { ReactNode } from 'react';
import { renderToString } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Accordion, AccordionContent, AccordionItem, AccordionTrigger } from '../kit.ts';

/**
 * Closed panels stay in the document with `hidden`, so they have to be filtered out here.
 */
const openPanels = () =>
  [...document.querySelectorAll('[role=region]:not([hidden])')].map((panel) => panel.textContent);

test('one panel at most is open, by keyboard and by click, unless the caller or the item refuses', async () => {
  const refuse = vi.fn((event: React.MouseEvent) => event.preventDefault());
  mount(
    <Accordion defaultValue="colour">
      <AccordionItem value="colour">
        <AccordionTrigger>Colour</AccordionTrigger>
        <AccordionContent>48 tokens</AccordionContent>
      </AccordionItem>
      <AccordionItem value="type & size">
        <AccordionTrigger>Type</AccordionTrigger>
        <AccordionContent>16 tokens</AccordionContent>
      </AccordionItem>
      <AccordionItem value="depth" disabled>
        <AccordionTrigger>Depth</AccordionTrigger>
        <AccordionContent>4 shadows</AccordionContent>
      </AccordionItem>
      <AccordionItem value="motion">
        <AccordionTrigger onClick={refuse}>Motion</AccordionTrigger>
        <AccordionContent>5 durations</AccordionContent>
      </AccordionItem>
    </Accordion>,
  );
  expect(openPanels()).toEqual(['48 tokens']);
  // The first Tab reaches Colour and the second Type; Enter opens Type and thereby closes Colour.
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  expect(openPanels()).toEqual(['16 tokens']);
  const trigger = page.getByRole('button', { name: 'Type' });
  await expect.element(trigger).toHaveAttribute('aria-expanded', 'true');
  // The value "type & size" has spaces, which would split `aria-controls` into several ids.
  // Finding the panel by the whole attribute shows that the id was made fit.
  const panel = document.getElementById(trigger.element().getAttribute('aria-controls') ?? '');
  expect(panel?.textContent).toBe('16 tokens');

  // Depth is disabled and takes no focus, so the next stop after Type is Motion.
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByRole('button', { name: 'Motion' })).toHaveFocus();
  await userEvent.keyboard(' ');
  expect(refuse).toHaveBeenCalledOnce();
  expect(openPanels()).toEqual(['16 tokens']);

  await trigger.click();
  expect(openPanels()).toEqual([]);
});

test.for<[string, ReactNode]>([
  ['AccordionItem must be used within Accordion.', <AccordionItem key="1" value="a" />],
  ['AccordionTrigger must be used within Accordion.', <AccordionTrigger key="2" />],
  [
    'AccordionTrigger must be used within AccordionItem.',
    <Accordion key="3">
      <AccordionTrigger />
    </Accordion>,
  ],
  ['AccordionContent must be used within AccordionItem.', <AccordionContent key="4" />],
])('%s', ([message, part]) => {
  // Drawing to a string lets the error from the part reach the caller directly, with nothing
  // mounted.
  expect(() => renderToString(part)).toThrow(message);
});
