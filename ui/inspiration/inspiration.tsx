/** What a designer shows the agent of the look they want: pictures, a DESIGN.md, a brief. */
export * from './design-md/design-md.ts';
export { DesignMdPreview, type DesignMdPreviewProps } from './design-md/design-md-preview.tsx';
export * from './design-md/design-md-prompts.ts';
export * from './design-md/system-brief.ts';
export * from './images/attached-images.ts';
export { ImageAttachments, type ImageAttachmentsProps } from './images/image-attachments.tsx';
export { type ImageAttachmentsState, pastedImages, useImageAttachments } from './images/use-image-attachments.ts';
