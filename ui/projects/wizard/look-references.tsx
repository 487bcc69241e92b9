/*
 * Shows the reference images and the DESIGN.md collected so far, with buttons to add, replace or
 * remove them. It keeps no state of its own: the images come from wizard.attachments, the loaded
 * file from the draft's brief, and the file's error and actions from wizard.designMd. Drops and
 * pastes aren't handled here; LookStep takes them on the step that surrounds this group.
 */
import { FileText, ImagePlus } from 'lucide-react';
import { type ChangeEvent, type ReactNode, useId, useRef } from 'react';
import { ATTACHABLE_IMAGE_TYPES } from '../../inspiration/attached-images.ts';
import { DesignMdPreview } from '../../inspiration/design-md-preview.tsx';
import { ImageAttachments } from '../../inspiration/image-attachments.tsx';
import { Button, Icon, type IconComponent } from '../../kit/kit.ts';
import type { Wizard } from './use-wizard.ts';

const DESIGN_MD_FORMAT_URL = 'https://corvalen.app/docs/design-md';

/** The pictures and the DESIGN.md that show the look. */
export function LookReferences({ wizard: { draft, attachments, designMd } }: { wizard: Wizard }) {
  const id = useId();
  const { images, removeImage, handleFileInput } = attachments;
  // Renamed because designMd already stands for the object with load, remove and error. This is
  // the file held in the draft; whether it is set decides on the preview and on the button's
  // words.
  const { designMd: file } = draft.brief;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would lay out its legend in its own way
    <div role="group" aria-labelledby={id} className="onboarding-look__references">
      <span id={id} className="onboarding-look__label">
        References
      </span>
      <ImageAttachments images={images} onRemove={removeImage} />
      {file && <DesignMdPreview {...file} onRemove={designMd.remove} />}
      {designMd.error && (
        <p className="onboarding__hint onboarding__hint--problem" role="alert">
          {designMd.error}
        </p>
      )}
      <div className="onboarding-look__drop-area">
        <p>
          Drop or paste screenshots, mood boards or brand guidelines. A{' '}
          <a href={DESIGN_MD_FORMAT_URL} target="_blank" rel="noreferrer">
            DESIGN.md
          </a>{' '}
          is used exactly: its colors, fonts and sizes become your tokens.
        </p>
        <div className="onboarding-look__pickers">
          <FilePicker icon={ImagePlus} accept={ATTACHABLE_IMAGE_TYPES.join(',')} multiple onChange={handleFileInput}>
            {images.length > 0 ? 'Add another image' : 'Add images'}
          </FilePicker>
          <FilePicker
            icon={FileText}
            accept=".md,.markdown,text/markdown"
            onChange={({ currentTarget: input }) => {
              // files can be null or empty, and then chosen is undefined and nothing is loaded.
              // The load isn't awaited, so the input is reset right after it starts.
              const [chosen] = input.files ?? [];
              if (chosen) void designMd.load(chosen);
              // The same file can then be chosen again.
              input.value = '';
            }}
          >
            {file ? 'Replace DESIGN.md' : 'Import DESIGN.md'}
          </FilePicker>
        </div>
      </div>
    </div>
  );
}

interface FilePickerProps {
  icon: IconComponent;
  accept: string;
  multiple?: boolean;
  onChange: (event: ChangeEvent<HTMLInputElement>) => void;
  children: ReactNode;
}

/**
 * The browser's own file input stays hidden, and a kit button opens its dialog by calling click
 * through the ref. That way the picker looks like the other buttons, while the chosen files still
 * arrive through the input's change event.
 */
function FilePicker({ icon, accept, multiple = false, onChange, children }: FilePickerProps) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <input ref={input} type="file" hidden accept={accept} multiple={multiple} onChange={onChange} />
      <Button
        variant="secondary"
        size="small"
        leadingIcon={<Icon icon={icon} size="small" />}
        onClick={() => input.current?.click()}
      >
        {children}
      </Button>
    </>
  );
}
