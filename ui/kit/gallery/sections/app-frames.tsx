/*
 * Shows the kit's parts for framing an application, each in a specimen that passes an inverted
 * flag to a render function. Section only arranges the specimens; the examples live in small
 * components below it, which turn the flag into props and into the spoken names. Fixed lists at
 * module level feed the selectors and the trails, so their entries stay the same objects from one
 * render to the next. State exists in two places: whether the narrow toolbar is open, and which
 * components are left in the selectors.
 */
import './app-frames.css';
import { Component, LayoutDashboard, MonitorPlay, Palette, Plus, Rocket, Settings } from 'lucide-react';
import { useState } from 'react';
import {
  AppNavigation,
  AppToolbar,
  Avatar,
  Badge,
  Breadcrumbs,
  Button,
  Byline,
  ComponentSelector,
  Icon,
  Select,
  ToggleButton,
  ToggleButtonGroup,
} from '../../kit.ts';
import { useKeptOpen } from '../kept-open.ts';
import portrait from '../pictures/portrait.svg';
import { Row, Specimen } from '../specimen.tsx';

export const title = 'App frames';
export const id = 'app-frames';

/**
 * Each render function returns an element, not the result of a direct call, so the hooks in
 * Toolbars and Selectors belong to those components. Every rendered copy therefore keeps its own
 * state, and opening or removing something on one surface leaves another copy alone.
 */
export function Section() {
  return (
    <>
      <Specimen
        name="AppNavigation"
        note="The areas of an application, folded to icons when room is short."
        layout="stacked"
      >
        {(inverted) => <Navigations inverted={inverted} />}
      </Specimen>
      <Specimen name="AppToolbar" note="Named places for what an application always keeps at hand." layout="stacked">
        {(inverted) => <Toolbars inverted={inverted} />}
      </Specimen>
      <Specimen name="Breadcrumbs" note="Where one is, and the way back up.">
        {(inverted) => <Trails inverted={inverted} />}
      </Specimen>
      <Specimen name="ComponentSelector" note="Picks one of the library's components, by name.">
        {(inverted) => <Selectors inverted={inverted} />}
      </Specimen>
      <Specimen name="Byline" note="Who wrote a guideline, and when.">
        {(inverted) => <Bylines inverted={inverted} />}
      </Specimen>
    </>
  );
}

/**
 * Words for the accessible names. The same example can appear for both values of the flag, and the
 * suffix keeps the names apart, as in "Folded navigation, dark" beside "Folded navigation, light".
 */
const surfaceOf = (inverted: boolean) => (inverted ? 'dark' : 'light');

/**
 * Maps over the two starting states and returns the array itself, which is why each frame needs a
 * key. A key may not be a boolean in React's types, hence the conversion to "false" and "true".
 * The flag is handed over as a default, so it sets only how each navigation starts.
 */
function Navigations({ inverted }: { inverted: boolean }) {
  return [false, true].map((collapsed) => (
    <div key={String(collapsed)} className="app-frame">
      <AppNavigation
        inverted={inverted}
        defaultCollapsed={collapsed}
        aria-label={`${collapsed ? 'Folded' : 'Full'} navigation, ${surfaceOf(inverted)}`}
        items={[
          { label: 'Overview', href: '#overview', icon: LayoutDashboard },
          { label: 'Tokens', href: '#tokens', icon: Palette, active: true },
          { label: 'Components', href: '#components', icon: Component },
          { label: 'Releases', href: '#releases', icon: Rocket },
        ]}
        actionSlot={
          <Button variant="secondary" size="small" fullWidth leadingIcon={<Icon icon={Plus} size="small" />}>
            New component
          </Button>
        }
        teamSlot={<span>Northwind design</span>}
      />
      <div className="app-frame__page">Colour tokens of the Northwind brand</div>
    </div>
  ));
}

/**
 * The id is derived from the name, and every space is replaced: "Date picker" becomes
 * "date-picker". Selectors are preset by id, so renaming "Button" here would leave the default
 * value "button" without an entry to match.
 */
const LIBRARY = ['Badge', 'Button', 'Date picker', 'Dialog', 'Navigation bar', 'Text field'].map((name) => ({
  id: name.toLowerCase().replaceAll(' ', '-'),
  name,
}));

function Toolbars({ inverted }: { inverted: boolean }) {
  // Called once here and not inside the helper below, because the helper is a plain function that
  // runs twice in each render. Only the narrow toolbar is connected to this pair.
  const [open, setOpen] = useKeptOpen();
  // Builds both toolbars from one description so that their slots cannot drift apart. Spreading
  // false adds no props, so the wide toolbar gets neither mobileOpen nor its handler, while the
  // narrow one is controlled from outside and must receive both together.
  const toolbar = (narrow: boolean) => (
    <AppToolbar
      inverted={inverted}
      sticky={false}
      {...(narrow && { mobileOpen: open, onMobileOpenChange: setOpen })}
      aria-label={`${narrow ? 'Narrow' : 'Wide'} application areas, ${surfaceOf(inverted)}`}
      projectSlot={<strong>Northwind</strong>}
      navigationSlot={
        <ToggleButtonGroup size="sm" inverted={inverted} aria-label="Pages">
          <ToggleButton value="tokens" icon={Palette}>
            Tokens
          </ToggleButton>
          <ToggleButton value="components" icon={Component}>
            Components
          </ToggleButton>
          <ToggleButton value="canvas" icon={MonitorPlay}>
            Canvas
          </ToggleButton>
        </ToggleButtonGroup>
      }
      platformSlot={
        <Select size="compact" inverted={inverted} aria-label="Platform">
          <option>React</option>
          <option>SwiftUI</option>
        </Select>
      }
      componentSlot={<ComponentSelector size="sm" inverted={inverted} components={LIBRARY} defaultValue="button" />}
      actionSlot={<Button size="small">Publish</Button>}
      statusSlot={
        <Badge size="xx-small" variant="success" inverted={inverted}>
          Synced
        </Badge>
      }
      accountSlot={<Avatar size="small" name="Ada Moreno" alt="Ada Moreno" inverted={inverted} />}
      settingsSlot={
        <Button
          variant="ghost"
          size="small"
          inverted={inverted}
          aria-label="Settings"
          leadingIcon={<Icon icon={Settings} size="small" />}
        />
      }
    />
  );
  return (
    <>
      <div className="wide-toolbar">{toolbar(false)}</div>
      <Row label="Narrow, opened" direction="column">
        <div className="narrow-toolbar">{toolbar(true)}</div>
      </Row>
    </>
  );
}

/**
 * Five entries on purpose: the examples cut this list to show a trail of four and one that is
 * longer. Only the first space is replaced, which is enough for labels with at most one, such as
 * "Date picker" to "#date-picker". A label of three words would keep its second space.
 */
const TRAIL = ['Northwind', 'Components', 'Forms', 'Date picker', 'Range'].map((label) => ({
  label,
  href: `#${label.toLowerCase().replace(' ', '-')}`,
}));

/**
 * The short trail takes the first four entries, ending at "Date picker"; the long one takes all
 * five. The narrow trail drops the first and again has four, so what it shows comes from the width
 * of its container and not from the number of entries.
 */
function Trails({ inverted }: { inverted: boolean }) {
  const name = (kind: string) => `${kind} trail, ${surfaceOf(inverted)}`;
  return (
    <>
      <Breadcrumbs items={TRAIL.slice(0, 4)} aria-label={name('Short')} />
      <Row label="More than four entries" direction="column">
        <Breadcrumbs items={TRAIL} aria-label={name('Long')} />
      </Row>
      <Row label="In little room" direction="column">
        <div className="narrow-trail">
          <Breadcrumbs items={TRAIL.slice(1)} aria-label={name('Narrow')} />
        </div>
      </Row>
    </>
  );
}

function Selectors({ inverted }: { inverted: boolean }) {
  // Starts from the shared list but never changes it: removing builds a new array, so LIBRARY
  // stays whole for the toolbars and for a fresh mount. All three sizes read this one state, so an
  // entry removed through one selector is gone from the others too.
  const [components, setComponents] = useState(LIBRARY);
  // The filter compares objects by identity. It removes an entry only when the handler receives
  // the very object from the list; an equal copy would leave the list as it was.
  return (
    <Row label="sm, md, lg">
      {(['sm', 'md', 'lg'] as const).map((size) => (
        <ComponentSelector
          key={size}
          size={size}
          inverted={inverted}
          components={components}
          defaultValue={size === 'sm' ? '' : 'button'}
          onRemove={(removed) => setComponents(components.filter((component) => component !== removed))}
        />
      ))}
    </Row>
  );
}

/**
 * Two extremes: every detail given, then only a name and a reading time. Each date is passed
 * twice, once in a form for machines and once as readable text, and nothing here derives one from
 * the other, so both have to be edited together.
 */
function Bylines({ inverted }: { inverted: boolean }) {
  return (
    <>
      <Byline
        inverted={inverted}
        authorName="Ada Moreno"
        authorHref="#ada-moreno"
        avatarSrc={portrait}
        publishedDate="2026-03-04"
        publishedLabel="4 March 2026"
        updatedDate="2026-09-21"
        updatedLabel="21 September 2026"
        readingTime="6 min read"
      />
      <Byline inverted={inverted} authorName="The accessibility guild" readingTime="2 min read" />
    </>
  );
}
