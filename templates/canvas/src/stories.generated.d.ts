/** For the compiler only: the file is written when Vite starts. */
import type { StorySource } from './story-index.ts';

export const specifiers: StorySource['specifiers'];
export const libraryRoot: StorySource['libraryRoot'];
export const loadPreview: StorySource['loadPreview'];
