/*
 * Lists attached images with a button to remove each, and renders nothing for an empty list. The
 * images belong to the owner, which is told the index to remove, since neither name nor data need
 * be unique.
 */
import './image-attachments.css';
import { X } from 'lucide-react';
import { Icon, useRowKeys } from '../kit/kit.ts';
import type { AttachedImage } from './attached-images.ts';

export interface ImageAttachmentsProps {
  images: readonly AttachedImage[];
  onRemove: (index: number) => void;
}

export function ImageAttachments({ images, onRemove }: ImageAttachmentsProps) {
  // Has to stay above the early return, because React needs the same hooks on each render.
  const { keys, dropKey } = useRowKeys(images.length);
  if (images.length === 0) return null;
  return (
    <ul className="image-attachments">
      {images.map(({ dataUrl, name }, index) => (
        // The same image can be attached twice.
        <li key={keys[index]} className="image-attachments__item">
          <img className="image-attachments__picture" src={dataUrl} alt={name} title={name} />
          <button
            type="button"
            className="image-attachments__remove"
            aria-label={`Remove ${name}`}
            onClick={() => {
              // Keys and images are matched by position, so both calls take the same index.
              dropKey(index);
              onRemove(index);
            }}
          >
            <Icon icon={X} size="small" />
          </button>
        </li>
      ))}
    </ul>
  );
}
ImageAttachments.displayName = 'ImageAttachments';
