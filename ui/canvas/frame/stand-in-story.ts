/*
 * Builds a whole story entry from little more than a name, so that a test spells out only the
 * fields that matter to it.
 */
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';

/** For tests: a story of Button. */
export function standInStory(name: string, more: Partial<CanvasStoryEntry> = {}): CanvasStoryEntry {
  const componentName = more.componentName ?? 'Button';
  // 'With Icon' becomes the id `button--with-icon` and the export name `WithIcon`. `more` is
  // spread last, so it replaces derived fields too.
  return {
    id: `${componentName}--${name}`.toLowerCase().replaceAll(' ', '-'),
    title: componentName,
    name,
    exportName: name.replaceAll(' ', ''),
    importPath: `src/components/${componentName}/${componentName}.stories.tsx`,
    componentName,
    hasPlay: false,
    layout: 'padded',
    args: {},
    argTypes: {},
    unsupportedArgs: [],
    argsLive: true,
    slots: {},
    ...more,
  };
}
