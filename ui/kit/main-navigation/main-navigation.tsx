/*
 * Renders a site header that holds its entries twice: in a bar with a panel for the solutions, and
 * in a drawer. Panel and drawer have separate open states, each controlled or not, and share one
 * close function. Links and presses outside close without touching the focus, while Escape also
 * returns it to the button that opened the part. The drawer stays in the document and is only
 * hidden; the panel exists only while it is open.
 */
import './main-navigation.css';
import { ArrowUpRight, Menu, X } from 'lucide-react';
import { type ComponentProps, useId, useRef } from 'react';
import { Button } from '../button/button.tsx';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { useEscape, useOutsidePress } from '../foundation/dropdown.ts';
import { useSharedRef } from '../foundation/refs.ts';
import { Icon } from '../icon/icon.tsx';
import { Logo } from '../logo/logo.tsx';
import { NavigationItem } from './navigation-item.tsx';

export interface MainNavigationEntry {
  label: string;
  /**
   * Also the React key of the entry, so two entries can't share an address.
   */
  href: string;
  active?: boolean;
}

export interface NavigationSolution {
  label: string;
  description: string;
  /**
   * The key within the list of solutions, so it has to be unique there.
   */
  href: string;
  /**
   * Colours the tile behind the icon; 'cyan' when left out.
   */
  accent?: 'amber' | 'blue' | 'coral' | 'cyan' | 'red' | 'teal';
}

export interface MainNavigationProps extends Omit<ComponentProps<'header'>, 'children'> {
  items: MainNavigationEntry[];
  solutions: NavigationSolution[];
  homeHref?: string;
  ctaLabel?: string;
  ctaHref?: string;
  /**
   * Goes to useControlled together with the default and the callback below it; the three props for
   * the drawer work the same way.
   */
  solutionsOpen?: boolean;
  defaultSolutionsOpen?: boolean;
  onSolutionsOpenChange?: (open: boolean) => void;
  mobileOpen?: boolean;
  defaultMobileOpen?: boolean;
  onMobileOpenChange?: (open: boolean) => void;
}

/** The header of a site. Below 1024 px of its own width the entries move into a drawer. */
export function MainNavigation({
  items,
  solutions,
  homeHref = '/',
  ctaLabel = 'Request Early Access',
  ctaHref = '/early-access',
  solutionsOpen,
  defaultSolutionsOpen = false,
  onSolutionsOpenChange,
  mobileOpen,
  defaultMobileOpen = false,
  onMobileOpenChange,
  'aria-label': label = 'Main navigation',
  className,
  ref,
  ...rest
}: MainNavigationProps) {
  // Prefixes the ids that the openers name in aria-controls, so that two headers on one page don't
  // clash.
  const id = useId();
  const [panelOpen, setPanelOpen] = useControlled(solutionsOpen, defaultSolutionsOpen, onSolutionsOpenChange);
  const [drawerOpen, setDrawerOpen] = useControlled(mobileOpen, defaultMobileOpen, onMobileOpenChange);
  const panelOpener = useRef<HTMLButtonElement>(null);
  const drawerOpener = useRef<HTMLButtonElement>(null);
  // The header's element is needed here for presses outside, and the caller may want it too, so
  // both share one ref.
  const [header, attachHeader] = useSharedRef(ref);

  // Each part is closed only if it is open, so a callback never reports a close that didn't
  // happen: following a link in the drawer calls onMobileOpenChange(false) and leaves
  // onSolutionsOpenChange alone.
  const close = (returnFocus = false) => {
    if (panelOpen) setPanelOpen(false);
    if (drawerOpen) setDrawerOpen(false);
    // drawerOpen is still the value of this render, although its close was requested a line
    // earlier, so it tells which opener to use. If both parts were open, the drawer's button gets
    // the focus.
    if (returnFocus) (drawerOpen ? drawerOpener : panelOpener).current?.focus();
  };
  // Measured against the whole header, which contains both openers. Were they outside, a press on
  // one would close its part, and the click would then open it again.
  useOutsidePress(header, panelOpen || drawerOpen, () => close());
  // Listens only while something is open, so Escape is otherwise left to the rest of the page.
  useEscape(panelOpen || drawerOpen, () => close(true));

  // Made once and placed in both the bar and the drawer. The arrow around close matters: passed
  // directly, it would take the click event as returnFocus and pull the focus back to an opener.
  const links = items.map((item) => (
    <li key={item.href}>
      <NavigationItem href={item.href} active={item.active} onClick={() => close()}>
        {item.label}
      </NavigationItem>
    </li>
  ));

  return (
    <header
      {...rest}
      ref={attachHeader}
      className={memberClass('main-navigation', [drawerOpen && 'mobile-open'], className)}
    >
      <div className="main-navigation__bar">
        <a className="main-navigation__home" href={homeHref} aria-label="Corvalen home">
          {/* biome-ignore lint/a11y/useValidAriaValues: an empty label makes the logo decorative. */}
          <Logo aria-label="" />
        </a>
        <nav className="main-navigation__desktop" aria-label={label}>
          <ul className="main-navigation__list">
            <li>
              <NavigationItem
                ref={panelOpener}
                expanded={panelOpen}
                controls={`${id}-solutions`}
                onClick={() => setPanelOpen(!panelOpen)}
              >
                Solutions
              </NavigationItem>
              {panelOpen && (
                <div className="main-navigation__panel" id={`${id}-solutions`}>
                  <Solutions solutions={solutions} onFollow={() => close()} />
                </div>
              )}
            </li>
            {links}
          </ul>
        </nav>
        <Button className="main-navigation__desktop-cta" href={ctaHref} size="medium">
          {ctaLabel}
        </Button>
        <button
          ref={drawerOpener}
          type="button"
          className="main-navigation__mobile-toggle"
          aria-expanded={drawerOpen}
          aria-controls={`${id}-drawer`}
          aria-label={drawerOpen ? 'Close main menu' : 'Open main menu'}
          onClick={() => setDrawerOpen(!drawerOpen)}
        >
          <Icon icon={drawerOpen ? X : Menu} size="large" />
        </button>
      </div>
      <nav className="main-navigation__drawer" id={`${id}-drawer`} aria-label={label} hidden={!drawerOpen}>
        <h2 className="main-navigation__drawer-title">Solutions</h2>
        <Solutions solutions={solutions} narrow onFollow={() => close()} />
        <ul className="main-navigation__list main-navigation__list--narrow">{links}</ul>
        <Button href={ctaHref} size="large" fullWidth trailingIcon={<Icon icon={SolutionIcon} size="large" />}>
          {ctaLabel}
        </Button>
      </nav>
    </header>
  );
}
MainNavigation.displayName = 'MainNavigation';

/**
 * Declared below the component that uses it, which works because it is read on render, after the
 * module has loaded. The drawer's call to action shares it.
 */
const SolutionIcon = ArrowUpRight;

interface SolutionsProps {
  solutions: NavigationSolution[];
  narrow?: boolean;
  onFollow: () => void;
}

/**
 * The same list for the panel and the drawer; narrow only adds a class. onFollow runs on the
 * click, and the link's own navigation goes ahead, as nothing prevents it.
 */
function Solutions({ solutions, narrow = false, onFollow }: SolutionsProps) {
  return (
    <ul className={memberClass('main-navigation__solutions', [narrow && 'narrow'])}>
      {solutions.map(({ label, description, href, accent = 'cyan' }) => (
        <li key={href}>
          <a className="main-navigation__solution" href={href} onClick={onFollow}>
            <span className={memberClass('main-navigation__solution-icon', [accent])}>
              <Icon icon={SolutionIcon} />
            </span>
            <span className="main-navigation__solution-text">
              <strong className="main-navigation__solution-label">{label}</strong>
              <span className="main-navigation__solution-description">{description}</span>
            </span>
          </a>
        </li>
      ))}
    </ul>
  );
}
