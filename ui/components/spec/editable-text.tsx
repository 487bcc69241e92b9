import './editable-text.css';
import { Pencil } from 'lucide-react';
import { createContext, type KeyboardEvent, type MouseEvent, useContext, useEffect, useRef, useState } from 'react';
import { commandKey } from '../../bridge/shell.ts';
import { Button, Icon, TextArea, TextInput } from '../../kit/kit.ts';
import { useBeforeLeaving } from '../../store/before-leaving.ts';
import { reflow } from './reflow.ts';
import { UnsavedTexts } from './unsaved-texts.ts';

/** Called with true while somebody types: the document around the field must not change under their hands. */
export const HoldText = createContext<(isTyping: boolean) => void>(() => {});

export interface EditableTextProps {
  value: string;
  /** Called only with a text that differs from the value. */
  onSave: (text: string) => void;
  multiline?: boolean;
  ariaLabel: string;
  placeholder?: string;
  inputClassName?: string;
  disabled?: boolean;
}

/** A text of the document that turns into a field where it stands. Leaving the field saves it; Escape leaves it as it was. */
export function EditableText({ disabled = false, ...props }: EditableTextProps) {
  const { value, ariaLabel, placeholder } = props;
  const whyUnsaved = useContext(UnsavedTexts)[ariaLabel];
  const [caret, setCaret] = useState<number | null>(null);
  // The keyboard comes back to where it opened the field.
  const [returnsFocus, setReturnsFocus] = useState(false);
  if (disabled && caret !== null) setCaret(null);

  if (caret !== null) {
    const close = (byKeyboard: boolean) => {
      setReturnsFocus(byKeyboard);
      setCaret(null);
    };
    return <TextField {...props} caret={caret} onClose={close} />;
  }

  const editFromPointer = ({ clientX, clientY }: MouseEvent) => {
    const isMarkingText = !document.getSelection()?.isCollapsed;
    if (disabled || isMarkingText) return;
    // In a placeholder there is no place for the caret.
    const offset = value === '' ? 0 : document.caretPositionFromPoint?.(clientX, clientY)?.offset;
    setCaret(offset ?? value.length);
  };
  return (
    <div className={`editable-text ${disabled ? 'editable-text--disabled' : ''}`.trim()}>
      {/* biome-ignore lint/a11y: the button beside it does the same for the keyboard. */}
      <div
        className={`editable-text__value ${value ? '' : 'editable-text__value--empty'}`.trim()}
        onClick={editFromPointer}
      >
        {reflow(value) || placeholder}
      </div>
      {!disabled && (
        <Button
          variant="tertiary"
          size="small"
          inverted
          className="editable-text__edit"
          autoFocus={returnsFocus}
          aria-label={`Edit ${ariaLabel}`}
          leadingIcon={<Icon icon={Pencil} />}
          onClick={() => setCaret(value.length)}
        />
      )}
      {whyUnsaved && <p className="editable-text__unsaved">Not saved. {whyUnsaved}</p>}
    </div>
  );
}
EditableText.displayName = 'EditableText';

interface TextFieldProps extends Omit<EditableTextProps, 'disabled'> {
  caret: number;
  onClose: (byKeyboard: boolean) => void;
}

function TextField({
  value,
  onSave,
  multiline = false,
  ariaLabel,
  placeholder,
  inputClassName = '',
  caret,
  onClose,
}: TextFieldProps) {
  // A block of lines in the source ends with a line break, which the field would show as an empty line.
  const ending = multiline && value.endsWith('\n') ? '\n' : '';
  const [draft, setDraft] = useState(value.slice(0, value.length - ending.length));
  const field = useRef<HTMLTextAreaElement & HTMLInputElement>(null);
  const isOpen = useRef(true);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the caret is placed once, when the field appears.
  useEffect(() => {
    field.current?.focus({ preventScroll: true });
    field.current?.setSelectionRange(caret, caret);
  }, []);

  const holdText = useContext(HoldText);
  useEffect(() => {
    holdText(true);
    return () => holdText(false);
  }, [holdText]);

  const close = (byKeyboard: boolean) => {
    isOpen.current = false;
    onClose(byKeyboard);
  };
  const commit = () => {
    const text = draft && draft + ending;
    if (text !== value) onSave(text);
  };
  const save = (byKeyboard: boolean) => {
    if (!isOpen.current) return;
    close(byKeyboard);
    commit();
  };
  useBeforeLeaving(() => {
    if (isOpen.current) commit();
  });
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const saves = event.key === 'Enter' && (!multiline || event.metaKey || event.ctrlKey);
    if (!saves && event.key !== 'Escape') return;
    event.preventDefault();
    if (saves) save(true);
    else close(true);
  };
  const onBlur = () => {
    // Another window may hold what the designer is about to copy.
    if (document.activeElement !== field.current) save(false);
  };
  const shared = {
    ref: field,
    inverted: true,
    className: `editable-text__input ${inputClassName}`.trim(),
    value: draft,
    placeholder,
    'aria-label': ariaLabel,
    onKeyDown,
    onBlur,
  };
  return (
    <div className="editable-text editable-text--editing">
      {multiline ? (
        <TextArea {...shared} autoGrow rows={1} onChange={(event) => setDraft(event.target.value)} />
      ) : (
        <TextInput {...shared} onChange={(event) => setDraft(event.target.value)} />
      )}
      <span className="editable-text__hint">{multiline && commandKey()}↩ to save · Esc to cancel</span>
    </div>
  );
}
