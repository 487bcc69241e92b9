/*
 * Holds what is attached to a request and shows it with the buttons to add more. `useReferences`
 * keeps the DESIGN.md and its error in its own state and takes the images from the draft hook;
 * `Attachments` only displays what it is given. A DESIGN.md arrives by drop or by file chooser,
 * and both ways go through `attachDesignMd`, so the same check applies.
 */
import { FileText, ImagePlus } from 'lucide-react';
import { type DragEvent, type ReactNode, useRef, useState } from 'react';
import {
  DESIGN_MD_MAX_CHARS,
  type DesignMdFile,
  hasDesignMdContent,
  isMarkdownFile,
  parseDesignMd,
} from '../../inspiration/design-md.ts';
import { DesignMdPreview } from '../../inspiration/design-md-preview.tsx';
import { ImageAttachments } from '../../inspiration/image-attachments.tsx';
import { ImageInput } from '../../inspiration/image-input.tsx';
import { Button, Icon } from '../../kit/kit.ts';
import { useDraftImages } from '../chat/draft-images.ts';

export type References = ReturnType<typeof useReferences>;

/** What shows how the work has to look: images, and a DESIGN.md for this work alone. */
export function useReferences() {
  const images = useDraftImages();
  const [designMd, setDesignMd] = useState<DesignMdFile | null>(null);
  const [error, setError] = useState<string | null>(null);

  // An error from an earlier try goes first. A file that can't be read counts as empty text and
  // meets the same check as the others. If the file is refused, the DESIGN.md that was attached
  // before stays.
  const attachDesignMd = async (file: File) => {
    setError(null);
    const text = await file.text().catch(() => '');
    // The length is checked first, so a text beyond the limit is never parsed. Both reasons lead
    // to the same message.
    if (text.length > DESIGN_MD_MAX_CHARS || !hasDesignMdContent(parseDesignMd(text))) {
      setError(`${file.name} doesn't look like a DESIGN.md.`);
      return;
    }
    setDesignMd({ fileName: file.name, text });
  };
  return {
    images,
    designMd,
    error,
    attachDesignMd,
    /** The images stay with whatever is asked next. */
    removeDesignMd: () => {
      setDesignMd(null);
      setError(null);
    },
    handleDrop: (event: DragEvent) => {
      // There is room for one DESIGN.md, so only the first Markdown file of a drop is taken. The
      // image handler gets every drop, together with that file if there is one.
      const markdown = [...event.dataTransfer.files].find(isMarkdownFile);
      images.handleDrop(event, markdown);
      if (markdown) void attachDesignMd(markdown);
    },
  };
}

interface AttachmentsProps {
  references: References;
  /** What else travels with the request. */
  context: ReactNode;
  disabled: boolean;
}

/**
 * The file inputs stay out of sight and the buttons click them through the refs. `context` may be
 * false, which renders nothing.
 */
export function Attachments({ references, context, disabled }: AttachmentsProps) {
  const { images, designMd, error, attachDesignMd, removeDesignMd } = references;
  const imageChooser = useRef<HTMLInputElement>(null);
  const fileChooser = useRef<HTMLInputElement>(null);
  return (
    <div className="intake__attachments">
      {context}
      <ImageAttachments images={images.images} onRemove={images.removeImage} />
      {designMd && <DesignMdPreview {...designMd} onRemove={removeDesignMd} />}
      {error && (
        <p className="intake__attach-error" role="alert">
          {error}
        </p>
      )}
      <ImageInput ref={imageChooser} onChange={images.handleFileInput} />
      <input
        ref={fileChooser}
        type="file"
        hidden
        accept=".md,.markdown,text/markdown"
        onChange={(event) => {
          // The file is taken out before the value is cleared, as clearing empties the list.
          // Without clearing, choosing the same file again, perhaps after editing it, would fire
          // no change event.
          const [file] = event.currentTarget.files ?? [];
          event.currentTarget.value = '';
          if (file) void attachDesignMd(file);
        }}
      />
      <Button
        variant="tertiary"
        size="small"
        leadingIcon={<Icon icon={ImagePlus} size="small" />}
        title="Attach a screenshot or design as a reference — or paste one anywhere on this screen"
        disabled={disabled}
        onClick={() => imageChooser.current?.click()}
      >
        {images.images.length > 0 ? 'Add another image' : 'Attach a reference image'}
      </Button>
      <Button
        variant="tertiary"
        size="small"
        leadingIcon={<Icon icon={FileText} size="small" />}
        title="Build this to a DESIGN.md — its look and rules apply to this work only, not the project's tokens"
        disabled={disabled}
        onClick={() => fileChooser.current?.click()}
      >
        {designMd ? 'Replace DESIGN.md' : 'Attach a DESIGN.md'}
      </Button>
    </div>
  );
}
