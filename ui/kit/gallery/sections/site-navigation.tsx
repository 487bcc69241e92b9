/*
 * Shows a side navigation, a main navigation in two widths and a row of page buttons. The contents
 * are fixed samples; what changes is whether a drawer is open, held through useKeptOpen, and the
 * current page, held in Pages. Only the page buttons take the inverted flag. The links are hashes,
 * so following one stays on the same page.
 */
import './site-navigation.css';
import { Bell, Bot, CreditCard, FolderGit2, Keyboard, Palette, Ruler, Shapes, Type, UserRound } from 'lucide-react';
import { useState } from 'react';
import { MainNavigation, PaginationItem, SideNavigation, type SideNavigationSection } from '../../kit.ts';
import { useKeptOpen } from '../kept-open.ts';
import { Row, Specimen, specimenId } from '../specimen.tsx';

export const title = 'Site navigation';
/**
 * Many sample links repeat this value behind a hash, so that following them leads to no other
 * section; they have to change along with it.
 */
export const id = 'site-navigation';

/**
 * The MainNavigation entry writes its own article instead of using Specimen, so it gets no
 * inverted flag and places a wide and a narrow example together. Its id comes from specimenId,
 * with the same name repeated in data-specimen; keep the two names equal.
 */
export function Section() {
  return (
    <>
      <Specimen name="SideNavigation" note="The search opens every section that holds a match.">
        {() => <Settings />}
      </Specimen>
      <article className="specimen" id={specimenId('MainNavigation')} data-specimen="MainNavigation">
        <header className="specimen__header">
          <h3 className="specimen__name">MainNavigation</h3>
          <p className="specimen__note">
            For pages on the light surface. Folds into a drawer below 1024 px of its own width.
          </p>
        </header>
        <div className="site-examples">
          <Site />
          <Site narrow />
        </div>
      </article>
      <Specimen name="PaginationItem">{(inverted) => <Pages inverted={inverted} />}</Specimen>
    </>
  );
}

/**
 * Badges cover a number, a zero, a text and none at all. The 0 under Spacing is a real value, so a
 * mere test for truth would treat it like a missing badge. One item is active, and the last
 * section opts out of folding. An id is independent of its label: 'account' is shown as Workspace.
 */
const SECTIONS: SideNavigationSection[] = [
  {
    id: 'foundations',
    label: 'Foundations',
    items: [
      { id: 'colour', label: 'Colour', href: '#site-navigation', icon: Palette, active: true, badge: 48 },
      { id: 'type', label: 'Typography', href: '#site-navigation', icon: Type, badge: 16 },
      { id: 'spacing', label: 'Spacing', href: '#site-navigation', icon: Ruler, badge: 0 },
      { id: 'icons', label: 'Iconography', href: '#site-navigation', icon: Shapes, badge: 'New', badgeVariant: 'info' },
    ],
  },
  {
    id: 'account',
    label: 'Workspace',
    items: [
      { id: 'profile', label: 'Profile', href: '#site-navigation', icon: UserRound },
      { id: 'agent', label: 'AI provider', href: '#site-navigation', icon: Bot },
      { id: 'git', label: 'Version control', href: '#site-navigation', icon: FolderGit2 },
      { id: 'keys', label: 'Keyboard', href: '#site-navigation', icon: Keyboard },
    ],
  },
  {
    id: 'plan',
    label: 'Plan',
    collapsible: false,
    items: [
      { id: 'billing', label: 'Billing', href: '#site-navigation', icon: CreditCard },
      { id: 'news', label: 'Notifications', href: '#site-navigation', icon: Bell },
    ],
  },
];

/**
 * Passes the module constant, so the sections keep the same identity from one render to the next.
 */
function Settings() {
  return <SideNavigation className="narrow-example" sections={SECTIONS} />;
}

/**
 * Renders the same navigation for both widths; narrow changes only the class, the label and what
 * useKeptOpen is given. The two aria-labels differ so that a screen reader can tell the two
 * navigations apart.
 */
function Site({ narrow = false }: { narrow?: boolean }) {
  // The pair makes the drawer controlled: the navigation asks for a change through setOpen and
  // shows what comes back as open.
  const [open, setOpen] = useKeptOpen(narrow);
  return (
    <MainNavigation
      className={narrow ? 'narrow-example' : undefined}
      aria-label={narrow ? 'Site, narrow' : 'Site, wide'}
      mobileOpen={open}
      onMobileOpenChange={setOpen}
      homeHref="#site-navigation"
      ctaHref="#site-navigation"
      solutions={[
        {
          label: 'For design teams',
          description: 'One place for tokens, specs and components.',
          href: '#basics',
          accent: 'coral',
        },
        { label: 'For engineers', description: 'Typed packages from the same source.', href: '#site-navigation' },
        {
          label: 'For agencies',
          description: 'A brand each, one set of components.',
          href: '#content-and-brand',
          accent: 'amber',
        },
      ]}
      items={[
        { label: 'Guidance', href: '#guidance', active: true },
        { label: 'Releases', href: '#releases' },
        { label: 'Pricing', href: '#pricing' },
      ]}
    />
  );
}

/**
 * Keeps the page between 1 and 5 without clamping: Previous is disabled at 1 and Next at 5, and
 * the numbered buttons set only listed pages. The 5 stands both in the list and in the test on
 * Next, so the two must change together.
 */
function Pages({ inverted }: { inverted: boolean }) {
  // Starting at 4 leaves both Previous and Next enabled. One press on Next gives 5, which marks
  // the last number as current and disables Next.
  const [page, setPage] = useState(4);
  return (
    <Row label="Component changes">
      <PaginationItem inverted={inverted} disabled={page === 1} onClick={() => setPage(page - 1)}>
        Previous
      </PaginationItem>
      {[1, 2, 3, 4, 5].map((number) => (
        <PaginationItem
          key={number}
          inverted={inverted}
          current={number === page}
          aria-label={`Page ${number}`}
          onClick={() => setPage(number)}
        >
          {number}
        </PaginationItem>
      ))}
      <PaginationItem inverted={inverted} ellipsis>
        …
      </PaginationItem>
      <PaginationItem inverted={inverted} disabled={page === 5} onClick={() => setPage(page + 1)}>
        Next
      </PaginationItem>
    </Row>
  );
}
