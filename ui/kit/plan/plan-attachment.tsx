/*
 * Lets the user pick one image, previews it and offers to remove it. The file belongs to the host:
 * `choose` and `remove` report through `onChange`, and the `file` that comes back as a prop drives
 * the preview and the emptying of the input. Only the error text and the preview's address are
 * kept here.
 */
import { ImagePlus } from 'lucide-react';
import { type ChangeEvent, useEffect, useId, useRef, useState } from 'react';
import { Button } from '../button/button.tsx';
import { idList } from '../foundation/ids.ts';
import { Icon } from '../icon/icon.tsx';
import { Label } from '../label/label.tsx';

interface PlanAttachmentProps {
  file: File | null;
  onChange: (file: File | null) => void;
  /** Says in one sentence what happened to the attachment; empty when a new choice begins. */
  announce: (text: string) => void;
  label: string;
  accept: string;
  removeLabel: string;
  disabled: boolean;
  inverted: boolean;
}

export function PlanAttachment(props: PlanAttachmentProps) {
  const { file, onChange, announce, label, accept, removeLabel, disabled, inverted } = props;
  const id = useId();
  const chooser = useRef<HTMLInputElement>(null);
  const [error, setError] = useState('');
  const preview = useObjectAddress(file);

  // The browser's input holds its own choice. It is emptied whenever the host has no file, since
  // picking the same file again would otherwise cause no change event.
  useEffect(() => {
    if (!file && chooser.current) chooser.current.value = '';
  }, [file]);

  const choose = (event: ChangeEvent<HTMLInputElement>) => {
    announce('');
    const chosen = event.currentTarget.files?.[0] ?? null;
    // `accept` is only a hint to the file dialog, so the type is checked here too. "text/plain" is
    // refused, and so is a file whose type the browser doesn't know, which is then empty.
    if (chosen && !chosen.type.startsWith('image/')) {
      setError('The selected file must be an image.');
      // Emptied so that the same file can be tried again. `onChange` isn't called, so an image
      // chosen earlier stays with its preview.
      event.currentTarget.value = '';
      return;
    }
    setError('');
    // `chosen` is null when the choice was cleared; the host hears that too, but nothing is
    // announced.
    onChange(chosen);
    if (chosen) announce(`${chosen.name} selected.`);
  };

  const remove = () => {
    onChange(null);
    setError('');
    announce('Image removed.');
    // The button that was pressed is about to go, and the focus with it.
    requestAnimationFrame(() => chooser.current?.focus());
  };

  return (
    <div className="plan__field">
      <Label htmlFor={id} size="small" inverted={inverted}>
        {label}
      </Label>
      <div className="plan__chooser">
        <Icon icon={ImagePlus} size="small" tone="muted" />
        <input
          ref={chooser}
          id={id}
          type="file"
          className="plan__file"
          accept={accept}
          onChange={choose}
          aria-describedby={idList(`${id}-help`, error && `${id}-error`)}
          aria-invalid={error ? true : undefined}
        />
      </div>
      <p className="plan__help" id={`${id}-help`}>
        Choose one image to support your comment.
      </p>
      {error && (
        <p className="plan__error" id={`${id}-error`} role="alert">
          {error}
        </p>
      )}
      {file && (
        <div className="plan__preview">
          <img className="plan__preview-image" src={preview} alt={`Selected image: ${file.name}`} />
          <span className="plan__preview-name">{file.name}</span>
          <Button variant="tertiary" size="small" inverted={inverted} disabled={disabled} onClick={remove}>
            {removeLabel}
          </Button>
        </div>
      )}
    </div>
  );
}

/** An address under which the page can show a file that the user picked. It lives as long as the file is shown. */
function useObjectAddress(file: File | null): string | undefined {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    if (!file) return;
    const made = URL.createObjectURL(file);
    setAddress(made);
    // Runs before the next file gets its address and on unmounting. An address that isn't revoked
    // would keep its file in memory for as long as the page lives.
    return () => {
      URL.revokeObjectURL(made);
      setAddress(undefined);
    };
  }, [file]);
  return address;
}
