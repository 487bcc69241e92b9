/*
 * Lists the token categories with their counts and reports the chosen one. Clicks are caught on
 * the whole navigation and traced back to a category by the link's address.
 */
import type { FlatToken } from '../../../common/tokens/token-tree.ts';
import { SideNavigation } from '../../kit/kit.ts';

const LINK = '#token-category-';

/** As many fit without scrolling; a search among fewer only takes room. */
const MANY = 16;

interface CategoryNavigationProps {
  categories: ReadonlyMap<string, readonly FlatToken[]>;
  active: string;
  onSelect: (category: string) => void;
}

export function CategoryNavigation({ categories, active, onSelect }: CategoryNavigationProps) {
  const items = [...categories].map(([name, tokens]) => ({
    id: name,
    label: name,
    href: LINK + name,
    badge: tokens.length,
    active: name === active,
  }));
  return (
    <SideNavigation
      className={`token-grid__categories${items.length < MANY ? ' token-grid__categories--few' : ''}`}
      aria-label="Token categories"
      searchLabel="Search categories"
      sections={[{ id: 'categories', label: 'Categories', collapsible: false, items }]}
      onClick={(event) => {
        // The click may land on a badge or label inside the link, so the link is looked for
        // upwards. `#token-category-color` gives `color`; other links keep their usual effect.
        const href = (event.target as Element).closest('a')?.getAttribute('href');
        if (!href?.startsWith(LINK)) return;
        event.preventDefault();
        onSelect(href.slice(LINK.length));
      }}
    />
  );
}
