/*
 * Gives each page its icon; the Record over PageId makes the type check fail for a page without
 * one.
 */
import { BookOpenText, ClipboardList, Component, ListChecks, Rocket, Settings, SwatchBook } from 'lucide-react';
import type { IconComponent } from '../../kit/kit.ts';
import type { PageId } from '../../workspace/page.ts';

export const pageIcons: Record<PageId, IconComponent> = {
  components: Component,
  tokens: SwatchBook,
  guidance: BookOpenText,
  matrix: ListChecks,
  releases: Rocket,
  'work-orders': ClipboardList,
  settings: Settings,
};
