import { type FocusEvent, type KeyboardEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { layersBelow, type TokenLayers } from '../../../common/tokens/token-layers.ts';
import { TextInput, useOutsidePress } from '../../kit/kit.ts';
import { useBeforeLeaving } from '../../store/before-leaving.ts';
import { isCommand } from '../../studio/shortcuts.ts';
import { ColorPicker } from './color-picker.tsx';
import { CurveEditor } from './curve-editor.tsx';
import { completeReference, matchingCandidates, onlyOneMeant, referenceCandidates } from './reference-candidates.ts';
import { LISTBOX_ID, optionId, ReferenceList } from './reference-list.tsx';
import { stepNumber } from './step-number.ts';
import { useIsTyping } from './use-is-typing.ts';
import { curveFromText } from './value-notation.ts';
import { ValuePopover } from './value-popover.tsx';

/** A click on the field's own colour picker takes the focus away only for a moment. */
const LEAVING_DELAY = 150;

interface ValueInputProps {
  name: string;
  text: string;
  isColor: boolean;
  layer: string;
  layers: TokenLayers;
  /** What is wrong with a text; null for nothing. */
  faultOf: (text: string) => string | null;
  /** Whether a text can be a value here. Left out where nothing is known of the values. */
  isPossible: ((text: string) => boolean) | undefined;
  onSlip?: ((fault: string | null) => void) | undefined;
  /** A colour from the picker; editing goes on. */
  onPick: (text: string) => void;
  /** `keepsFocus` when nothing else has taken the focus. */
  onCommit: (text: string, keepsFocus: boolean) => void;
  onCancel: () => void;
}

export function ValueInput({
  name,
  text,
  isColor,
  layer,
  layers,
  faultOf,
  isPossible,
  onSlip,
  onPick,
  ...on
}: ValueInputProps) {
  const editor = useRef<HTMLDivElement>(null);
  const isOpen = useRef(true);
  const onCommit = (next: string, keepsFocus: boolean) => {
    // A press beside the field and the focus that goes with it both end the typing.
    if (!isOpen.current) return;
    isOpen.current = false;
    on.onCommit(completeReference(candidates, next), keepsFocus);
  };
  const onCancel = () => {
    isOpen.current = false;
    on.onCancel();
  };
  const [draft, setDraft] = useState(text);
  const [isListOpen, setIsListOpen] = useState(true);
  const refersBelow = layersBelow(layers, layer).length > 0;
  const candidates = useMemo(() => referenceCandidates(layer, layers), [layer, layers]);
  // At first all are there to choose from, at the one that the value refers to.
  const matches = useMemo(
    () => (draft === text ? candidates : matchingCandidates(candidates, draft)),
    [candidates, draft, text],
  );
  const [highlight, setHighlight] = useState(() => candidates.findIndex(({ refValue }) => refValue === text));
  const hasOptions = isListOpen && matches.length > 0;
  const curve = refersBelow ? null : curveFromText(draft);
  const isTyping = useIsTyping(draft);
  // While there are tokens to choose from, the text may be a search for one.
  const fault = isTyping || draft === text || hasOptions ? null : faultOf(draft);
  const tellOfSlip = useEffectEvent((slip: string | null) => onSlip?.(slip));
  useEffect(() => {
    tellOfSlip(fault);
    return () => tellOfSlip(null);
  }, [fault]);

  const leave = () => onCommit(draft, false);
  useBeforeLeaving(() => {
    if (isOpen.current) leave();
  });
  useOutsidePress(editor, true, leave);
  const leaving = useLeaving(editor, leave);

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (step) {
      const stepped = hasOptions ? null : stepNumber(draft, event.shiftKey ? -10 * step : -step);
      if (hasOptions) setHighlight(wrap(highlight, step, matches.length));
      else if (stepped !== null) setDraft(stepped);
      event.preventDefault();
    } else if (event.key === 'Enter') {
      event.preventDefault();
      const chosen = matches[highlight] ?? (draft === text ? undefined : onlyOneMeant(matches, draft, isPossible));
      onCommit((hasOptions && chosen?.refValue) || draft, true);
    } else if (isCommand(event, 's')) {
      // On its way up, the key then saves it.
      onCommit(draft, true);
    } else if (event.key === 'Tab') {
      onCommit(draft, true);
    } else if (event.key === 'Escape') {
      event.preventDefault();
      event.stopPropagation();
      onCancel();
    }
  };

  return (
    <div ref={editor} className="token-value-editor" {...leaving}>
      {isColor && !refersBelow && (
        <ColorPicker
          text={draft}
          label={`Color of ${name}`}
          onPick={(picked) => {
            setDraft(picked);
            onPick(picked);
          }}
        />
      )}
      <TextInput
        className="token-value-editor__input"
        size="small"
        value={draft}
        aria-label={`Value of ${name}`}
        invalid={fault !== null}
        spellCheck={false}
        autoFocus
        onFocus={(event) => event.target.select()}
        onChange={(event) => {
          setDraft(event.target.value);
          setIsListOpen(true);
          setHighlight(-1);
        }}
        onKeyDown={onKeyDown}
        {...(refersBelow && {
          role: 'combobox',
          'aria-autocomplete': 'list',
          'aria-expanded': hasOptions,
          'aria-controls': hasOptions ? LISTBOX_ID : undefined,
          'aria-activedescendant': hasOptions && highlight >= 0 ? optionId(highlight) : undefined,
        })}
      />
      {hasOptions && (
        <ValuePopover>
          <ReferenceList
            candidates={matches}
            highlight={highlight}
            onHighlight={setHighlight}
            onChoose={({ refValue }) => onCommit(refValue, true)}
          />
        </ValuePopover>
      )}
      {fault && (
        <ValuePopover>
          <p className="token-value-editor__fault" role="status">
            {fault}
          </p>
        </ValuePopover>
      )}
      {curve && !fault && (
        <ValuePopover>
          <CurveEditor curve={curve} onChange={setDraft} />
        </ValuePopover>
      )}
    </div>
  );
}

/** From none, the first step leads to the end that it comes from. */
function wrap(highlight: number, step: number, count: number): number {
  return highlight === -1 && step === -1 ? count - 1 : (highlight + step + count) % count;
}

function useLeaving(editor: React.RefObject<HTMLElement | null>, onLeave: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const latest = useRef(onLeave);
  useEffect(() => {
    latest.current = onLeave;
  });
  useEffect(() => () => clearTimeout(timer.current), []);
  return {
    onFocus: () => clearTimeout(timer.current),
    onBlur: (event: FocusEvent) => {
      if (editor.current?.contains(event.relatedTarget)) return;
      timer.current = setTimeout(() => {
        // The window itself may have lost the focus, to the browser's colour picker for one.
        if (!editor.current?.contains(document.activeElement)) latest.current();
      }, LEAVING_DELAY);
    },
  };
}
