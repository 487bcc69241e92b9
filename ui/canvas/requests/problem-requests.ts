/*
 * Writes the requests for whatever keeps a story from showing: files that fail to load, settings
 * that can't be read, a story that throws or hangs, a failing play function, or no stories at all.
 * Each function only builds a string from what it is given, naming the story, file or component
 * concerned and quoting the error in a fence where there is one. All but the request for new
 * stories end with the shared rule on how to fix things.
 */
import type { CanvasModuleFailure, CanvasStoryEntry } from '../../../common/canvas/protocol.ts';

/** What the agent is asked when something keeps a component from the canvas. */

const RULE =
  'Fix the cause rather than working around it, keep the change as small as possible, and do not touch unrelated files.';

export const previewFileRequest = (error: string) =>
  lines(
    "The preview canvas can't load any stories because the project's Storybook preview file (.storybook/preview) fails:",
    ...fencedBlock(error),
    `Fix it so the stories load again. ${RULE}`,
  );

export const storybookMainRequest = ({ importPath, message }: CanvasModuleFailure) =>
  lines(
    `The preview canvas can't read the settings of the project's Storybook, ${importPath}, and so doesn't find its stories:`,
    ...fencedBlock(message),
    `Fix it so the file loads in the canvas and in Storybook. ${RULE}`,
  );

/**
 * `frame` may be undefined. Its fence is then left out, and the instruction follows the message
 * directly.
 */
export const storyFileRequest = ({ importPath, message, frame }: CanvasModuleFailure) =>
  lines(
    `The story file ${importPath} fails to load in the preview canvas:`,
    ...fencedBlock(message),
    ...fencedBlock(frame),
    `Fix it so the file loads and its stories render. ${RULE}`,
  );

export const renderRequest = ({ name, exportName, importPath }: CanvasStoryEntry, error: string) =>
  lines(
    `The "${name}" story (export ${exportName} in ${importPath}) throws when it renders:`,
    ...fencedBlock(error),
    `Work out whether the story or the component is wrong, and fix that. ${RULE}`,
  );

/**
 * Takes no error, as a page that no longer answers has none to quote. The text offers likely
 * causes instead.
 */
export const hangingRequest = ({ name, exportName, importPath }: CanvasStoryEntry) =>
  lines(
    `The "${name}" story (export ${exportName} in ${importPath}) keeps the page busy for good, so that the preview canvas stops answering. Most likely a loop never ends, or a component sets its state in every render.`,
    `Find out where, and fix it. ${RULE}`,
  );

export const playRequest = ({ name, exportName, importPath }: CanvasStoryEntry, error: string) =>
  lines(
    `The play function of the "${name}" story (export ${exportName} in ${importPath}) fails:`,
    ...fencedBlock(error),
    `Work out whether the interaction it tests or the component is wrong, and fix that. ${RULE}`,
  );

export const writeStoriesRequest = (componentName: string) =>
  `${componentName} has no Storybook stories, so it can't be previewed. Write a stories file for it next to the component, following the conventions of the existing stories in this library: cover its variants, sizes and states.`;

const lines = (...all: string[]) => all.join('\n');
/**
 * Gives an array so that callers can spread it: three entries for a text, none for a missing or
 * empty one, which leaves neither a blank line nor an empty fence.
 */
const fencedBlock = (text: string | undefined) => (text ? ['```', text, '```'] : []);
