/** For the compiler only: the file is written when Vite starts. */
import type { StorySource } from './story-index.ts';

export const files: StorySource['files'];
export const loadPreview: StorySource['loadPreview'];
export const failures: StorySource['failures'];
