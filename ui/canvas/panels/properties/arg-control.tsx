import { type CanvasArgType, controlKind, formatArgValue } from '../../../../common/canvas/protocol.ts';
import { Select, TextInput, Toggle } from '../../../kit/kit.ts';

export interface ArgControlProps {
  id: string;
  name: string;
  argType: CanvasArgType | undefined;
  /** What the story says, which decides on the kind of control. */
  initial: unknown;
  /** In effect. */
  value: unknown;
  onChange: (value: unknown) => void;
}

/** The name of an arg and the control for its value, side by side. */
export function ArgControl(props: ArgControlProps) {
  const { id, name, argType, initial, value, onChange } = props;
  const kind = controlKind(argType, initial);
  if (kind === 'boolean') {
    return (
      <Toggle
        id={id}
        className="arg-control arg-control--toggle"
        size="small"
        checked={Boolean(value)}
        onChange={({ target }) => onChange(target.checked)}
      >
        {name}
      </Toggle>
    );
  }
  return (
    <div className="arg-control">
      <label className="arg-control__name" htmlFor={id}>
        {name}
      </label>
      <ArgField {...props} kind={kind} />
    </div>
  );
}

function ArgField({ kind, id, argType, value, onChange }: ArgControlProps & { kind: string }) {
  if (/^(select|(inline-)?radio)$/.test(kind) && argType?.options?.length) {
    return <OptionSelect id={id} argType={argType} options={argType.options} value={value} onChange={onChange} />;
  }
  if (kind === 'number' || kind === 'range') {
    return (
      <TextInput
        id={id}
        size="small"
        type="number"
        step="any"
        // Given as a number: React then leaves a number that is half typed alone.
        value={typeof value === 'number' && !Number.isNaN(value) ? value : ''}
        onChange={({ target }) => onChange(target.value === '' ? undefined : Number(target.value))}
      />
    );
  }
  const isText = isUnset(value) || typeof value === 'string';
  return (
    <TextInput
      id={id}
      size="small"
      type="text"
      value={isUnset(value) ? '' : formatArgValue(value)}
      disabled={!isText}
      title={isText ? undefined : formatArgValue(value)}
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

const isUnset = (value: unknown) => value === undefined || value === null;

interface OptionSelectProps extends Pick<ArgControlProps, 'id' | 'value' | 'onChange'> {
  argType: CanvasArgType;
  options: unknown[];
}

function OptionSelect({ id, argType, options, value, onChange }: OptionSelectProps) {
  const offered = new Map(options.map((option) => [formatArgValue(option), option]));
  const text = formatArgValue(value);
  // A story may hold what isn't offered. Without an option of its own the select would show the first one.
  const missing = offered.has(text) ? null : isUnset(value) ? '' : text;
  // Texts come as they stand in the code, with their quotes.
  const initial = argType.defaultValue?.replace(/^(['"`])(.*)\1$/, '$2');
  const byDefault = !initial ? 'Component default' : initial === 'default' ? initial : `${initial} (default)`;
  return (
    <Select
      id={id}
      size="compact"
      value={missing ?? text}
      onChange={({ target }) => onChange(offered.get(target.value))}
    >
      {missing !== null && <option value={missing}>{missing || byDefault}</option>}
      {[...offered.keys()].map((option) => (
        <option key={option} value={option}>
          {option}
        </option>
      ))}
    </Select>
  );
}
