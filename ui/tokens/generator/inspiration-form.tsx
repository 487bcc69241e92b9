/*
 * Takes a description and images from the designer and starts a generation with them. The text and
 * the attachments belong to the caller and come in as props, while the error is read from the
 * agent's state. Pasting, dropping and browsing all lead to the handlers of the same attachments,
 * which are turned into image blocks only on submit.
 */
import { ImagePlus } from 'lucide-react';
import { type FormEvent, useRef } from 'react';
import { ErrorNotice } from '../../agent/error-notice.tsx';
import { attachmentsToImageBlocks } from '../../inspiration/attached-images.ts';
import { ImageAttachments } from '../../inspiration/image-attachments.tsx';
import { ImageInput } from '../../inspiration/image-input.tsx';
import type { ImageAttachmentsState } from '../../inspiration/use-image-attachments.ts';
import { Button, Icon, TextArea } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import type { TokenAgent } from './token-agent.ts';

interface InspirationFormProps {
  agent: TokenAgent;
  /** The request that the studio has made of the description, if any. */
  worded: string | null;
  description: string;
  setDescription: (text: string) => void;
  attachments: ImageAttachmentsState;
  /**
   * Called by Cancel alone; submitting leaves it to the caller to notice that a run has begun.
   */
  onDone: () => void;
}

export function InspirationForm(props: InspirationFormProps) {
  const { agent, worded, description, setDescription, attachments, onDone } = props;
  const error = useStore(agent.state, (now) => now.error);
  // The drop area is a button that opens the file dialog by clicking this input.
  const input = useRef<HTMLInputElement>(null);
  const { images, isDragOver } = attachments;
  // Blank text counts as none, while the field keeps what was typed, spaces included.
  const text = description.trim();
  const submit = (event: FormEvent) => {
    // Otherwise the browser would send the form itself and load the page anew.
    event.preventDefault();
    // `worded` wins whenever it isn't null. The promise isn't awaited, because a run that fails
    // puts its error into the state, from which the notice above the form is drawn.
    void agent.generate(worded ?? text, attachmentsToImageBlocks(images));
  };
  // Every button but the submit button is meant to leave the form unsent, hence the explicit type
  // on the drop area. Images without text are enough to submit.
  return (
    <form className="token-inspiration token-inspiration--scrolls" onSubmit={submit} onPaste={attachments.handlePaste}>
      {error && <ErrorNotice raw={error} />}
      <ImageInput ref={input} onChange={attachments.handleFileInput} />
      <button
        type="button"
        className={`token-inspiration__drop ${isDragOver ? 'token-inspiration__drop--over' : ''}`.trim()}
        onClick={() => input.current?.click()}
        onDrop={attachments.handleDrop}
        onDragOver={attachments.handleDragOver}
        onDragLeave={attachments.handleDragLeave}
      >
        <Icon icon={ImagePlus} />
        <span>Drop images here, or click to browse</span>
        <span className="token-inspiration__hint">Mood boards, brand guidelines, screenshots, color palettes</span>
      </button>
      <ImageAttachments images={images} onRemove={attachments.removeImage} />
      <TextArea
        rows={3}
        autoGrow
        aria-label="Desired aesthetic"
        placeholder="Describe the desired aesthetic... e.g. 'warm, earthy tones with rounded corners and generous spacing'"
        value={description}
        onChange={(event) => setDescription(event.target.value)}
      />
      <div className="token-inspiration__actions">
        <Button type="submit" size="small" disabled={!text && images.length === 0}>
          Generate Tokens
        </Button>
        <Button variant="tertiary" size="small" onClick={onDone}>
          Cancel
        </Button>
      </div>
    </form>
  );
}
