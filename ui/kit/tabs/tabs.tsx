/*
 * Shows a row of tabs and the panel of the selected one. Tabs sorts its children into tabs and
 * panels, holds the selection and hands both the state and the actions down through a context. A
 * Tab reports clicks and keys to that context; Tabs works out the target, moves the focus and
 * selects. Tab and TabPanel never meet directly: they refer to each other by ids built from a
 * common base and their value, so the values must be unique within one Tabs.
 */
import './tabs.css';
import { Children, type ComponentPropsWithRef, createContext, type KeyboardEvent, useContext, useRef } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { isPart } from '../foundation/content.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { chainHandlers } from '../foundation/handlers.ts';
import { idList, idPart, useCleanId } from '../foundation/ids.ts';
import { Icon, type IconComponent } from '../icon/icon.tsx';

export interface TabsProps extends Omit<ComponentPropsWithRef<'div'>, 'defaultValue'> {
  value?: string;
  defaultValue?: string;
  onValueChange?: (value: string) => void;
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
  /** "manual" lets the arrow keys move the focus alone; Enter or Space then selects. */
  activationMode?: 'automatic' | 'manual';
  /** Leaves the unselected tabs their icon only. */
  collapseInactiveLabels?: boolean;
  /**
   * Has an effect only on unselected tabs, and only while collapseInactiveLabels is on.
   */
  showTooltip?: boolean;
}

interface TabsContextValue {
  base: string;
  size: 'small' | 'medium' | 'large';
  /**
   * May be empty or name no enabled tab; then no enabled tab is marked as selected.
   */
  selected: string;
  /** The one tab that the Tab key reaches. */
  tabStop: string | undefined;
  /**
   * Lets a tab leave out aria-controls when there is no panel for it to point to.
   */
  hasPanel: (value: string) => boolean;
  hidesLabel: (value: string) => boolean;
  showTooltip: boolean;
  select: (value: string) => void;
  onTabKey: (event: KeyboardEvent, value: string) => void;
}

/**
 * Null marks the absence of a Tabs above, which useTabs turns into an error that names the part.
 */
const TabsContext = createContext<TabsContextValue | null>(null);

function useTabs(part: string): TabsContextValue {
  const context = useContext(TabsContext);
  if (!context) throw new Error(`${part} must be used within Tabs.`);
  return context;
}

export function Tabs({
  value,
  defaultValue,
  onValueChange,
  size = 'medium',
  inverted = false,
  activationMode = 'automatic',
  collapseInactiveLabels = true,
  showTooltip = true,
  className,
  children,
  'aria-label': label,
  'aria-labelledby': labelledBy,
  ...rest
}: TabsProps) {
  const list = useRef<HTMLDivElement>(null);
  // Looks at direct children only, and toArray does not open fragments. Children that are neither
  // tab nor panel are not drawn.
  const tabs = Children.toArray(children).filter((child) => isPart<TabProps>(child, Tab));
  const panels = Children.toArray(children).filter((child) => isPart<TabPanelProps>(child, TabPanel));
  const enabled = tabs.map(({ props }) => props).filter((tab) => !tab.disabled);
  // A defaultValue is taken as it is, without a check against the tabs. Otherwise the first
  // enabled tab is chosen, or an empty text if there is none.
  const [selected, setSelected] = useControlled(value, () => defaultValue ?? enabled[0]?.value ?? '', onValueChange);

  // Clicks and keys both end here. A value that is already selected, disabled or unknown changes
  // nothing, so the callback does not hear of it.
  const select = (next: string) => {
    if (next !== selected && enabled.some((tab) => tab.value === next)) setSelected(next);
  };

  // The index counts disabled tabs too, because they are also children of the list. With the first
  // of four disabled, the last is third among the enabled but has index 3 here. This holds as long
  // as each Tab renders exactly one element and the list contains nothing else.
  const focusTab = (next: string) => {
    const index = tabs.findIndex((tab) => tab.props.value === next);
    (list.current?.children[index] as HTMLElement | undefined)?.focus();
  };

  const onTabKey = (event: KeyboardEvent, current: string) => {
    // Selects here and suppresses the button's own reaction to the key. In automatic mode both
    // keys fall through to the button's click instead.
    if (activationMode === 'manual' && (event.key === 'Enter' || event.key === ' ')) {
      event.preventDefault();
      select(current);
      return;
    }
    const values = enabled.map((tab) => tab.value);
    const next = targetOf(event.key, values, values.indexOf(current));
    // Other keys keep their default, among them Tab, which leads on to the panel.
    if (next === undefined) return;
    // Keeps the arrows, Home and End from scrolling the page as well.
    event.preventDefault();
    // In manual mode the focus moves alone; the tab stop stays with the selected tab, so that is
    // where the Tab key returns to.
    focusTab(next);
    if (activationMode === 'automatic') select(next);
  };

  const context: TabsContextValue = {
    base: useCleanId(),
    size,
    selected,
    // A selection that no enabled tab stands for must not lock the keyboard out of the list.
    tabStop: (enabled.find((tab) => tab.value === selected) ?? enabled[0])?.value,
    hasPanel: (tab) => panels.some((panel) => panel.props.value === tab),
    hidesLabel: (tab) => collapseInactiveLabels && tab !== selected,
    showTooltip,
    select,
    onTabKey,
  };

  // The label props name the tablist, which is the element with the role; the remaining props go
  // to the outer div.
  return (
    <TabsContext value={context}>
      <div
        {...rest}
        className={memberClass(
          'tabs',
          [size, inverted && 'inverted', collapseInactiveLabels && 'collapse-inactive'],
          className,
        )}
      >
        <div
          className="tabs__list"
          role="tablist"
          aria-orientation="horizontal"
          aria-label={label}
          aria-labelledby={labelledBy}
          ref={list}
        >
          {tabs}
        </div>
        {panels.length > 0 && <div className="tabs__panels">{panels}</div>}
      </div>
    </TabsContext>
  );
}
Tabs.displayName = 'Tabs';

export interface TabProps extends Omit<ComponentPropsWithRef<'button'>, 'value'> {
  value: string;
  icon: IconComponent;
}

export function Tab({ value, icon, disabled = false, className, onClick, onKeyDown, children, ...rest }: TabProps) {
  const tabs = useTabs('Tab');
  const selected = tabs.selected === value;
  // An unselected tab with a folded label shows it as a tooltip. The selected tab has none, since
  // its label is in view.
  const hasTooltip = tabs.showTooltip && tabs.hidesLabel(value);
  // TabPanel writes out the same pattern for its own id and for the tab's. A change to one must be
  // made in the other, or aria-controls and aria-labelledby lead nowhere.
  const id = (part: string) => `${tabs.base}-${part}-${idPart(value)}`;
  // The caller's props are spread first, so type, role and id cannot be overridden. An aria-label
  // from the caller suppresses the reference to the label, because aria-labelledby would take
  // precedence over it. The caller's handlers are chained before the tab's own, and a description
  // is joined with the tooltip's id.
  return (
    <button
      {...rest}
      type="button"
      role="tab"
      id={id('tab')}
      aria-selected={selected}
      aria-controls={tabs.hasPanel(value) ? id('panel') : undefined}
      // Else the name of a tab under the pointer would take in the tooltip, and say the label twice.
      aria-labelledby={hasTooltip && !rest['aria-label'] ? id('label') : rest['aria-labelledby']}
      aria-describedby={idList(rest['aria-describedby'], hasTooltip && id('tooltip'))}
      tabIndex={tabs.tabStop === value ? 0 : -1}
      disabled={disabled}
      className={memberClass('tabs__tab', [selected && 'selected', disabled && 'disabled'], className)}
      onClick={chainHandlers(onClick, () => tabs.select(value))}
      onKeyDown={chainHandlers(onKeyDown, (event) => tabs.onTabKey(event, value))}
    >
      <span className="tabs__icon" aria-hidden="true">
        <Icon icon={icon} size={tabs.size} />
      </span>
      <span className="tabs__label" id={id('label')}>
        {children}
      </span>
      {hasTooltip && (
        <span className="tabs__tooltip" role="tooltip" id={id('tooltip')}>
          {children}
        </span>
      )}
    </button>
  );
}
Tab.displayName = 'Tab';

export interface TabPanelProps extends ComponentPropsWithRef<'div'> {
  value: string;
}

/**
 * An unselected panel is hidden but stays mounted, so what it contains keeps its state while other
 * tabs are open.
 */
export function TabPanel({ value, className, children, ...rest }: TabPanelProps) {
  const { base, selected } = useTabs('TabPanel');
  return (
    <div
      {...rest}
      id={`${base}-panel-${idPart(value)}`}
      role="tabpanel"
      aria-labelledby={`${base}-tab-${idPart(value)}`}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the Tab key leads from the tab list to its panel.
      tabIndex={0}
      hidden={selected !== value}
      className={memberClass('tabs__panel', [], className)}
    >
      {children}
    </div>
  );
}
TabPanel.displayName = 'TabPanel';

/**
 * Gives the value to move to, or undefined for a key that does not move. Only enabled values are
 * passed in, which is how disabled tabs are skipped.
 */
function targetOf(key: string, values: string[], current: number): string | undefined {
  // From the last of three: (2 + 1) % 3 = 0, the first.
  if (key === 'ArrowRight') return values[(current + 1) % values.length];
  // From the first of three: -1 % 3 stays -1 in JavaScript, which at() reads as the last; a plain
  // index would find nothing.
  if (key === 'ArrowLeft') return values.at((current - 1) % values.length);
  if (key === 'Home') return values[0];
  if (key === 'End') return values.at(-1);
  return undefined;
}
