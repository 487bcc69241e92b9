/*
 * Shows text fields, text areas, checkboxes and toggles in their sizes and in states such as
 * invalid, read-only and disabled. Each Specimen passes its inverted flag to one demo component,
 * which hands it on to the controls. Most controls are uncontrolled and start from a default; only
 * the group of platform checkboxes is driven by state. Labels and fields are joined by generated
 * ids, so the same demo can stand on a page more than once.
 */
import { useId, useState } from 'react';
import { Checkbox, Label, TextArea, TextInput, Toggle } from '../../kit.ts';
import { Row, Specimen } from '../specimen.tsx';

export const title = 'Form controls';
export const id = 'form-controls';

/**
 * "as const" keeps the three literals, which the size props and the React keys use; without it
 * each size would be any string.
 */
const SIZES = ['small', 'medium', 'large'] as const;

export function Section() {
  return (
    <>
      <Specimen name="TextInput">{(inverted) => <TextInputs inverted={inverted} />}</Specimen>
      <Specimen name="TextArea" note="Grows with its text where a screen has room for it.">
        {(inverted) => <TextAreas inverted={inverted} />}
      </Specimen>
      <Specimen name="Checkbox" note="One of several choices, saved with the rest of the form.">
        {(inverted) => <Checkboxes inverted={inverted} />}
      </Specimen>
      <Specimen name="Toggle" note="A switch that takes effect at once.">
        {(inverted) => <Toggles inverted={inverted} />}
      </Specimen>
    </>
  );
}

/**
 * The loop gives one labelled field for each size. The three fields below it have no visible
 * label, so each needs its aria-label to have a name.
 */
function TextInputs({ inverted }: { inverted: boolean }) {
  // Serves as a prefix: with the size added, the three fields get three different ids, and each
  // label's htmlFor must be built in the same way to reach its field.
  const field = useId();
  return (
    <>
      {SIZES.map((size) => (
        <Row key={size} direction="column">
          <Label size={size} inverted={inverted} htmlFor={`${field}-${size}`}>
            Brand name
          </Label>
          <TextInput id={`${field}-${size}`} size={size} inverted={inverted} placeholder="Northwind" />
        </Row>
      ))}
      <Row label="Invalid, read-only, disabled" direction="column">
        <TextInput size="small" inverted={inverted} invalid defaultValue="#0a14zz" aria-label="Colour value" />
        <TextInput size="small" inverted={inverted} readOnly defaultValue="color.surface.raised" aria-label="Token" />
        <TextInput size="small" inverted={inverted} disabled defaultValue="Managed by your team" aria-label="Team" />
      </Row>
    </>
  );
}

/**
 * Only the first area has a visible label, so the generated id is used without a suffix; the other
 * two are named by aria-label. The sample text has 99 characters, within the limit of 200, so
 * there is room to type and watch the count.
 */
function TextAreas({ inverted }: { inverted: boolean }) {
  const field = useId();
  return (
    <>
      <Row direction="column">
        <Label size="small" inverted={inverted} htmlFor={field} optional>
          What should change?
        </Label>
        <TextArea
          id={field}
          size="small"
          inverted={inverted}
          autoGrow
          rows={2}
          showCharacterCount
          maxLength={200}
          defaultValue="The danger button needs a calmer hover, and the focus ring should match the one of our text fields."
        />
      </Row>
      <Row direction="column">
        <TextArea inverted={inverted} rows={2} invalid placeholder="Describe the component" aria-label="Description" />
        <TextArea inverted={inverted} rows={2} size="large" disabled placeholder="Locked" aria-label="Notes" />
      </Row>
    </>
  );
}

/**
 * Selecting everything puts this very array into the state, so the state must never be changed in
 * place: a push there would alter the list of platforms itself.
 */
const PLATFORMS = ['Web', 'iOS', 'Android'];

/**
 * The parent checkbox has no state of its own; its look is worked out from the members chosen. At
 * the start one of three is chosen, so it is indeterminate and not checked.
 */
function Checkboxes({ inverted }: { inverted: boolean }) {
  const [chosen, setChosen] = useState(['Web']);
  // Comparing lengths is enough only while chosen holds names from PLATFORMS and none twice.
  const all = chosen.length === PLATFORMS.length;
  // Builds a new array in both cases, so React sees the change. Adding does not look for
  // duplicates; it relies on a box reporting a check only for a name that is not chosen yet. New
  // names go to the end, so the order is that of choosing.
  const choose = (name: string, on: boolean) =>
    setChosen(on ? [...chosen, name] : chosen.filter((other) => other !== name));
  // The parent decides from all, not from the event: with Web alone chosen, a press selects all
  // three platforms, and the next press clears them. The members instead pass on the checked value
  // of their own input.
  return (
    <>
      <Row direction="column">
        <Checkbox
          size="small"
          inverted={inverted}
          checked={all}
          indeterminate={!all && chosen.length > 0}
          onChange={() => setChosen(all ? [] : PLATFORMS)}
        >
          Every platform
        </Checkbox>
        {PLATFORMS.map((name) => (
          // A member's own style is its input's, which lies over the picture of the box.
          <div key={name} style={{ marginInlineStart: 'var(--spacing-xl)' }}>
            <Checkbox
              size="small"
              inverted={inverted}
              checked={chosen.includes(name)}
              onChange={(event) => choose(name, event.currentTarget.checked)}
            >
              {name}
            </Checkbox>
          </div>
        ))}
      </Row>
      <Row label="Invalid and disabled" direction="column">
        <Checkbox size="small" inverted={inverted} invalid>
          I have read what the agent may change
        </Checkbox>
        <Checkbox size="small" inverted={inverted} disabled defaultChecked>
          Include deprecated tokens
        </Checkbox>
      </Row>
      <Row label="Medium and large">
        <Checkbox inverted={inverted} defaultChecked>
          Dark theme
        </Checkbox>
        <Checkbox inverted={inverted} size="large" defaultChecked>
          High contrast
        </Checkbox>
      </Row>
    </>
  );
}

/**
 * No state is kept here: a toggle starts on with defaultChecked and off without it, and this
 * component is not told of later changes.
 */
function Toggles({ inverted }: { inverted: boolean }) {
  return (
    <>
      <Row direction="column">
        <Toggle size="small" inverted={inverted} defaultChecked>
          Sync in the background
        </Toggle>
        <Toggle size="small" inverted={inverted}>
          Share usage events
        </Toggle>
        <Toggle size="small" inverted={inverted} disabled defaultChecked>
          Require a review
        </Toggle>
      </Row>
      <Row label="Medium and large">
        <Toggle inverted={inverted} defaultChecked>
          Auto-approve
        </Toggle>
        <Toggle inverted={inverted} size="large">
          Offline
        </Toggle>
      </Row>
    </>
  );
}
