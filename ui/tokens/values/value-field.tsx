import { shownPath } from '../../../common/tokens/token-tree.ts';
import './token-value-editor.css';
import { useLayoutEffect, useRef, useState } from 'react';
import { faultOfMade } from '../../../common/tokens/likely-type.ts';
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { valueText } from '../../../common/tokens/token-notation.ts';
import type { TokenType } from '../../../common/tokens/token-types.ts';
import { isWritten } from '../../../common/tokens/value-faults.ts';
import { faultText } from '../engine/token-check.ts';
import { ValueInput } from './value-input.tsx';
import { valueFromText } from './value-notation.ts';

export interface ValueFieldProps {
  /** What the value belongs to: the token's path, or one part of its value. */
  path: string;
  value: unknown;
  isColor: boolean;
  /** What the value has to be. */
  type: unknown;
  /** What a value seems to be there where no type says it. */
  likelyTypeOf?: (value: unknown) => TokenType | undefined;
  layer: string;
  layers: TokenLayers;
  onChange: (value: unknown) => void;
  onSlip?: (fault: string | null) => void;
}

/** Shows a value, and becomes a text field when it is pressed. */
export function ValueField({ path, value, isColor, type, likelyTypeOf, onChange, onSlip, ...place }: ValueFieldProps) {
  const [isEditing, setIsEditing] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const takesFocus = useRef(false);
  const text = valueText(value);

  useLayoutEffect(() => {
    if (!isEditing && takesFocus.current) {
      // By itself the browser would move the row to the middle of the list.
      button.current?.focus({ preventScroll: true });
      button.current?.scrollIntoView({ block: 'nearest' });
    }
    takesFocus.current = false;
  }, [isEditing]);

  const change = (next: string) => {
    const changed = next && next !== text ? valueFromText(next, value, type, likelyTypeOf?.(next)) : value;
    if (valueText(changed) !== text) onChange(changed);
  };
  const end = (keepsFocus: boolean) => {
    takesFocus.current = keepsFocus;
    setIsEditing(false);
  };

  if (!isEditing) {
    return (
      <button
        ref={button}
        type="button"
        className="token-value-editor__value"
        aria-label={`${shownPath(path)}: ${text}`}
        title={text}
        onClick={() => setIsEditing(true)}
      >
        {text}
      </button>
    );
  }
  return (
    <ValueInput
      name={shownPath(path)}
      text={text}
      isColor={isColor}
      {...place}
      faultOf={(next) => {
        const likely = likelyTypeOf?.(next);
        const typed = valueFromText(next.trim(), value, type, likely);
        const fault = next.trim() === '' ? null : faultOfMade(typed, type, likely);
        return fault && faultText(fault);
      }}
      isPossible={type ? (next) => isWritten(next, type) : undefined}
      onSlip={onSlip}
      onPick={change}
      onCommit={(next, keepsFocus) => {
        end(keepsFocus);
        change(next.trim());
      }}
      onCancel={() => end(true)}
    />
  );
}
