/*
 * Edits an arg that holds an element: a select picks the component, and a control for each of its
 * props follows below. Nothing is stored here; the current choice comes in as `override`, and
 * every edit goes out through `onChoose` as a complete choice of component and props, or as null.
 */
import type { CanvasComponentInfo, CanvasSlot, CanvasSlotChoice } from '../../../../common/canvas/protocol.ts';
import { Select } from '../../../kit/kit.ts';
import { ArgControl } from './arg-control.tsx';
import { ArgRevertButton } from './revert-button.tsx';

/** The element as the story wrote it. */
const SLOT_KEEP = '__keep';
/**
 * Shares the select's values with the component names, as does the marker above, so neither may
 * equal a name.
 */
const SLOT_NONE = '__none';

interface SlotControlProps {
  name: string;
  slot: CanvasSlot;
  /** Null as long as the story's element stands there. */
  override: CanvasSlotChoice | null;
  components: CanvasComponentInfo[];
  /** Null puts the story's element back. */
  onChoose: (choice: CanvasSlotChoice | null) => void;
}

/** Which component stands in an arg that takes an element, and with which props. */
export function SlotControl({ name, slot, override, components, onChoose }: SlotControlProps) {
  // The select value that stands for the story's element. A slot with component `Icon` gives
  // `Icon`, one with null gives the keep marker. An override whose component is null shows as the
  // none marker instead.
  const own = slot.component ?? SLOT_KEEP;
  const current = override ? (override.component ?? SLOT_NONE) : own;
  const choose = (picked: string) => {
    // Picking the story's own entry drops the override, prop changes included. Any other pick
    // starts with empty props, so that none carry over from the component before.
    if (picked === own) onChoose(null);
    else onChoose({ component: picked === SLOT_NONE ? null : picked, props: {} });
  };
  // Stays true while only props are changed, so the story's props remain the base. It is false for
  // the keep marker, as `slot.component` is null then.
  const isOwn = current === slot.component;
  const chosen = components.find((component) => component.name === current);
  return (
    <fieldset className={`arg-row arg-row--slot ${override ? 'arg-row--changed' : ''}`.trim()}>
      <legend className="arg-row__legend">
        {name}
        {override && <ArgRevertButton name={name} onRevert={() => onChoose(null)} />}
      </legend>
      <Select
        size="compact"
        aria-label={`Component in ${name}`}
        value={current}
        onChange={({ target }) => choose(target.value)}
      >
        {slot.component === null && <option value={SLOT_KEEP}>{`${slot.label} (as written)`}</option>}
        <option value={SLOT_NONE}>Nothing</option>
        {components.map((component) => (
          <option key={component.name} value={component.name}>
            {component.name}
          </option>
        ))}
      </Select>
      {chosen && (
        <SlotProps
          name={name}
          base={isOwn ? slot.props : chosen.props}
          argTypes={chosen.argTypes}
          changed={override?.props ?? {}}
          onChange={(props) => onChoose({ component: chosen.name, props })}
        />
      )}
      {isOwn && slot.fixedProps.length > 0 && (
        <p className="arg-row__description">{`Kept as written: ${slot.fixedProps.join(', ')}.`}</p>
      )}
    </fieldset>
  );
}

interface SlotPropsProps {
  name: string;
  /** What the component has without a change. */
  base: Record<string, unknown>;
  argTypes: CanvasComponentInfo['argTypes'];
  changed: Record<string, unknown>;
  onChange: (changed: Record<string, unknown>) => void;
}

function SlotProps({ name, base, argTypes, changed, onChange }: SlotPropsProps) {
  // Props in use come first, then those known only by type. An edit is spread over the earlier
  // ones: `size` changed before and `tone` now gives both, where sending `tone` alone would lose
  // `size`.
  const props = new Set([...Object.keys(base), ...Object.keys(argTypes)]);
  return (
    <div className="arg-row__props">
      {[...props].map((prop) => (
        <ArgControl
          key={prop}
          id={`canvas-slot-${name}-${prop}`}
          name={prop}
          argType={argTypes[prop]}
          initial={base[prop]}
          value={prop in changed ? changed[prop] : base[prop]}
          onChange={(value) => onChange({ ...changed, [prop]: value })}
        />
      ))}
    </div>
  );
}
