import { type ChangeEvent, type ClipboardEvent, type DragEvent, useRef, useState } from 'react';
import { type AttachedImage, openAttachedImages } from './attached-images.ts';

export type ImageAttachmentsState = ReturnType<typeof useImageAttachments>;

type Images = readonly AttachedImage[];

/** The images of one composer. Its handlers go onto the composer's paste and drop area and its file input. */
export function useImageAttachments(attached: Images = []) {
  return useAttachmentsTo(...useState(attached));
}

/** The handlers of a composer whose images are kept elsewhere. */
export function useAttachmentsTo(images: Images, setImages: (change: (before: Images) => Images) => void) {
  const [isDragOver, setIsDragOver] = useState(false);
  /** Grows whenever the list is emptied: what is still being shrunk then belongs to the message that was sent. */
  const emptied = useRef(0);

  const addFiles = async (files: readonly File[]) => {
    if (files.length === 0) return;
    const list = emptied.current;
    const added = await openAttachedImages(files);
    if (list === emptied.current) setImages((before) => [...before, ...added]);
  };

  return {
    images,
    isDragOver,
    addFiles,
    removeImage: (index: number) => setImages((before) => before.filter((_, at) => at !== index)),
    clearImages: () => {
      emptied.current += 1;
      setImages(() => []);
    },
    handlePaste: (event: ClipboardEvent) => {
      const pasted = pastedImages(event);
      if (pasted.length === 0) return;
      event.preventDefault();
      void addFiles(pasted);
    },
    handleDragOver: (event: DragEvent) => {
      event.preventDefault();
      setIsDragOver(true);
    },
    handleDragLeave: (event: DragEvent) => {
      // The pointer also leaves one element inside for the next.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setIsDragOver(false);
    },
    /** `taken` is what the caller has another use for. */
    handleDrop: (event: DragEvent, taken?: File) => {
      event.preventDefault();
      setIsDragOver(false);
      void addFiles([...event.dataTransfer.files].filter((file) => file !== taken));
    },
    handleFileInput: (event: ChangeEvent<HTMLInputElement>) => {
      const input = event.currentTarget;
      void addFiles([...(input.files ?? [])]);
      // The same file can then be chosen again.
      input.value = '';
    },
  };
}

export function pastedImages({ clipboardData }: ClipboardEvent): File[] {
  return [...clipboardData.items]
    .filter(({ type }) => type.startsWith('image/'))
    .flatMap((item) => item.getAsFile() ?? []);
}
