/*
 * Shows the controls for choosing among options: tabs, toggle buttons, radio groups and selects.
 * Section gives each control a specimen and passes its inverted flag to a component that lays out
 * the sizes first and the special states after them. Nothing here holds state or listens for
 * changes; the examples set at most a starting value and leave the rest to the controls. Starting
 * values refer to options by their value, so the two have to be changed together.
 */
import {
  Component,
  Eye,
  FileCode2,
  FileText,
  Grid3x3,
  Layers,
  Monitor,
  MonitorPlay,
  Moon,
  Palette,
  Ruler,
  Smartphone,
  Tablet,
} from 'lucide-react';
import { Radio, RadioGroup, Select, Tab, TabPanel, Tabs, ToggleButton, ToggleButtonGroup } from '../../kit.ts';
import { Row, Specimen } from '../specimen.tsx';

export const title = 'Choices';
export const id = 'choices';

/**
 * Used for tabs, radio groups and, with one addition, selects. Toggle button groups name their
 * sizes sm, md and lg, so they cannot share this list.
 */
const SIZES = ['small', 'medium', 'large'] as const;

/**
 * Each example is repeated for several sizes, and a control's values are reused from one copy to
 * the next. They need to be unique only within their own tabs or group.
 */
export function Section() {
  return (
    <>
      <Specimen name="Tabs" note="Views of one thing. Unselected labels fold away unless there is room for them.">
        {(inverted) => <TabRows inverted={inverted} />}
      </Specimen>
      <Specimen name="ToggleButton" note="Alone it switches something on and off; in a group one is always chosen.">
        {(inverted) => <ToggleButtons inverted={inverted} />}
      </Specimen>
      <Specimen name="RadioGroup" note="One of a few options that deserve to be read side by side.">
        {(inverted) => <RadioGroups inverted={inverted} />}
      </Specimen>
      <Specimen name="Select" note="One of many options, or one where room is short.">
        {(inverted) => <Selects inverted={inverted} />}
      </Specimen>
    </>
  );
}

/**
 * The rows by size have tabs but no panels and set no starting value. In the last example each
 * panel is tied to its tab by an equal value: "document" opens first because the default, the tab
 * and the panel all carry that word. Renaming just one of the three would break the link. That
 * example also turns off the folding of unselected labels, so both labels can be read.
 */
function TabRows({ inverted }: { inverted: boolean }) {
  return (
    <>
      {SIZES.map((size) => (
        <Row key={size} label={size}>
          <Tabs size={size} inverted={inverted} aria-label="Studio pages">
            <Tab value="tokens" icon={Palette}>
              Tokens
            </Tab>
            <Tab value="components" icon={Component}>
              Components
            </Tab>
            <Tab value="canvas" icon={MonitorPlay}>
              Canvas
            </Tab>
            <Tab value="releases" icon={Layers} disabled>
              Releases
            </Tab>
          </Tabs>
        </Row>
      ))}
      <Row label="All labels shown, with panels" direction="column">
        <Tabs inverted={inverted} collapseInactiveLabels={false} defaultValue="document">
          <Tab value="document" icon={FileText}>
            Document
          </Tab>
          <Tab value="yaml" icon={FileCode2}>
            YAML
          </Tab>
          <TabPanel value="document">
            A button starts an action. Its label is a verb, and one button on a screen at most is primary.
          </TabPanel>
          <TabPanel value="yaml">
            <code>variants: [primary, secondary, ghost]</code>
          </TabPanel>
        </Tabs>
      </Row>
    </>
  );
}

/**
 * Inside a group a button needs a value to be told from its neighbours; alone it has none and
 * carries only its own pressed state. Measure starts pressed through a default, so it can still be
 * switched off. The moon button has no text, and its aria-label is the only name it has.
 */
function ToggleButtons({ inverted }: { inverted: boolean }) {
  return (
    <>
      {(['sm', 'md', 'lg'] as const).map((size) => (
        <Row key={size} label={size}>
          <ToggleButtonGroup size={size} inverted={inverted} aria-label="Preview width">
            <ToggleButton value="phone" icon={Smartphone}>
              Phone
            </ToggleButton>
            <ToggleButton value="tablet" icon={Tablet}>
              Tablet
            </ToggleButton>
            <ToggleButton value="desktop" icon={Monitor}>
              Desktop
            </ToggleButton>
          </ToggleButtonGroup>
        </Row>
      ))}
      <Row label="Alone: off, on, icon only, disabled">
        <ToggleButton icon={Grid3x3} inverted={inverted}>
          Grid
        </ToggleButton>
        <ToggleButton icon={Ruler} inverted={inverted} defaultPressed>
          Measure
        </ToggleButton>
        <ToggleButton icon={Moon} inverted={inverted} aria-label="Dark theme" />
        <ToggleButton icon={Eye} inverted={inverted} disabled>
          Outlines
        </ToggleButton>
      </Row>
    </>
  );
}

/**
 * The three sizes start on "base" and include a disabled option, which shows one choice barred
 * within a group that still works. The Platform group is the invalid case: it sets no starting
 * choice, which fits its message asking for one. The Density group is disabled as a whole, yet has
 * a default, so that a chosen option can be seen in that state too.
 */
function RadioGroups({ inverted }: { inverted: boolean }) {
  return (
    <>
      {SIZES.map((size) => (
        <RadioGroup key={size} size={size} inverted={inverted} legend="Start the brand from" defaultValue="base">
          <Radio value="base">The base brand</Radio>
          <Radio value="copy">A copy of Northwind</Radio>
          <Radio value="empty" disabled>
            Nothing
          </Radio>
        </RadioGroup>
      ))}
      <RadioGroup
        size="small"
        orientation="horizontal"
        inverted={inverted}
        legend="Platform"
        invalid
        errorMessage="Choose the platform that the component is built for."
      >
        <Radio value="react">React</Radio>
        <Radio value="swift">SwiftUI</Radio>
        <Radio value="compose">Compose</Radio>
      </RadioGroup>
      <RadioGroup
        size="small"
        orientation="horizontal"
        inverted={inverted}
        legend="Density"
        defaultValue="cosy"
        disabled
      >
        <Radio value="cosy">Cosy</Radio>
        <Radio value="compact">Compact</Radio>
      </RadioGroup>
    </>
  );
}

/**
 * The const assertion on the spread list keeps the literal types, giving four sizes: compact, then
 * small, medium and large. The options in these rows have values, and the default "next" picks the
 * second by value, not by its text. Further down the options have no value attribute, and HTML
 * then uses their text, so "Northwind" is both what is shown and what is chosen. No select here
 * has a visible label, hence the aria-label on each.
 */
function Selects({ inverted }: { inverted: boolean }) {
  return (
    <>
      {(['compact', ...SIZES] as const).map((size) => (
        <Row key={size} label={size}>
          <Select size={size} inverted={inverted} defaultValue="next" aria-label="Release channel">
            <option value="stable">Stable</option>
            <option value="next">Next</option>
            <option value="canary">Canary</option>
          </Select>
        </Row>
      ))}
      <Row label="Placeholder, invalid, disabled">
        <Select size="small" inverted={inverted} placeholder="Select a brand" aria-label="Brand">
          <option>Northwind</option>
          <option>Fabrikam Health</option>
          <option>Lighthouse</option>
        </Select>
        <Select size="small" inverted={inverted} invalid placeholder="Select a role" aria-label="Role">
          <option>Owner</option>
          <option>Editor</option>
        </Select>
        <Select size="small" inverted={inverted} disabled aria-label="Plan">
          <option>Studio plan</option>
        </Select>
      </Row>
    </>
  );
}
