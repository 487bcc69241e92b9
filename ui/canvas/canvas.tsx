/** What stands on the stage: the components as they are rendered. */
export { LivePreview, type LivePreviewProps } from './storybook/live-preview.tsx';
export { PreviewPlaceholder } from './storybook/preview-placeholder.tsx';
export { StorybookStatusBar } from './storybook/storybook-status-bar.tsx';
