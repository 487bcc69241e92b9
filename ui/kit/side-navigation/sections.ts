import type { ReactNode } from 'react';
import type { BadgeVariant } from '../badge/badge.tsx';
import type { IconComponent } from '../icon/icon.tsx';

export interface SideNavigationEntry {
  id: string;
  label: string;
  href?: string;
  active?: boolean;
  icon?: IconComponent;
  badge?: ReactNode;
  badgeVariant?: BadgeVariant;
}

export interface SideNavigationSection {
  id: string;
  label: string;
  collapsible?: boolean;
  items: SideNavigationEntry[];
}

/** The sections as a search shows them: all of them open, with the items that match; null without a search. */
export function searchSections(sections: SideNavigationSection[], text: string): SideNavigationSection[] | null {
  const query = text.trim().toLocaleLowerCase();
  if (!query) return null;
  return sections
    .map((section) => ({
      ...section,
      items: section.items.filter((item) => item.label.toLocaleLowerCase().includes(query)),
    }))
    .filter((section) => section.items.length > 0);
}
