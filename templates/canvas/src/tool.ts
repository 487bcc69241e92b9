import type { CanvasHostMessage, CanvasPointerMode, CanvasRuntimeMessage } from './protocol.ts';

export interface VisitedStory {
  name: string;
  /** Around the story. */
  element: HTMLElement;
}

/** What a design tool may use of the canvas. */
export interface Canvas {
  post(message: CanvasRuntimeMessage): void;
  /** The names of the library's components whose outermost element this is, outermost first. */
  componentsAt(element: Element): string[];
  /** The selector of the element that the studio inspects. */
  inspected: string | null;
  /** For a tool that moves what is on the page: has everything drawn over it placed anew. */
  move(): void;
  /** Shows a story as its file has it. Fails when the story does. What the studio asks for meanwhile has to wait. */
  visit(storyId: string): Promise<VisitedStory>;
  /** Ends the visits: shows what the studio asked for last. */
  show(): Promise<void>;
}

/** A design tool. It joins the canvas in `tools.ts`. */
export interface Tool {
  /** What it does with the studio's messages. Several tools may hear the same one. */
  messages?: { [Type in CanvasHostMessage['type']]?: (message: Extract<CanvasHostMessage, { type: Type }>) => void };
  /** What a click does in a pointer mode, in place of what it does to the story. */
  picks?: { [Mode in Exclude<CanvasPointerMode, 'none'>]?: (element: Element) => void };
  /** A story or a board was rendered. */
  rendered?(): void;
  /** Elements came, went, or got other classes or styles. */
  changed?(): void;
  /** Elements may stand elsewhere. At most once for each frame. */
  moved?(): void;
  /** Stylesheets, the theme or the window's size changed, so values read from the styles are old. */
  restyled?(): void;
}

export type StartTool = (canvas: Canvas) => Tool;
