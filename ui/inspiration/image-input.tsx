import type { ComponentProps } from 'react';
import { ATTACHABLE_IMAGE_TYPES } from './attached-images.ts';

/** Unseen: a click on it opens the system's dialog to choose images. */
export function ImageInput(props: Pick<ComponentProps<'input'>, 'ref' | 'onChange'>) {
  return <input {...props} type="file" hidden multiple accept={ATTACHABLE_IMAGE_TYPES.join(',')} />;
}
ImageInput.displayName = 'ImageInput';
