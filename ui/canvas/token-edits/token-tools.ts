import type { LiteralPart } from '../../../common/canvas/css-value-parts.ts';
import type { CanvasInspectedDeclaration } from '../../../common/canvas/protocol.ts';

/** A token of the project, as the canvas finds it behind a custom property. */
export interface CanvasTokenEntry {
  /** With its "--". */
  varName: string;
  /** The layer's id. */
  layer: string;
  layerLabel: string;
  path: string;
  /** As its document has it, which may be a reference. */
  value: string;
  /** As `TokenType` has it, where it is one of those. */
  type: unknown;
}

/** By custom property, with its "--". */
export type CanvasTokenIndex = ReadonlyMap<string, CanvasTokenEntry>;

export interface LayerTests {
  /** Whether the layer holds raw values of the type, which other tokens give their meaning. */
  isBaseLayer(layerId: string, type?: unknown): boolean;
  /** Whether each component has tokens of its own there. */
  isTopLayer(layerId: string): boolean;
}

/** A change to a stylesheet that was made on the canvas. */
export interface CanvasEdit {
  id: string;
  label: string;
  /** In milliseconds of the epoch. */
  at: number;
  /** The declarations as they have been since, by `placeOf`. */
  places: string[];
  undone: boolean;
  /** Taking it back has failed, and was told: the undo keys pass over it. */
  isLeft: boolean;
}

/** Tells a declaration, with what it reads, from all others. */
export const placeOf = (
  { source, selector, property, varName }: CanvasInspectedDeclaration,
  reads: string | null = varName,
) => [source, selector, property, reads].join(' ');

export interface TextStyleOption {
  name: string;
  label: string;
  operations: { declaration: CanvasInspectedDeclaration; toVar: string }[];
}

/** The group of type tokens that an element uses, and those that could take its place. */
export interface TextStyleGroup {
  current: string;
  label: string;
  choices: TextStyleOption[];
}

/** A change that the canvas can't make, with the request that has the agent make it. */
export class CanvasEditError extends Error {
  override name = 'CanvasEditError';
  readonly agentPrompt: string;

  constructor(message: string, agentPrompt: string) {
    super(message);
    this.agentPrompt = agentPrompt;
  }
}

/** What the panels need to change tokens. */
export interface CanvasTokenTools extends LayerTests {
  tokens: CanvasTokenIndex;
  componentName: string;
  /** The newest first. */
  edits: CanvasEdit[];
  /** Each is done once the file is written. */
  swap(declaration: CanvasInspectedDeclaration, toVar: string, part?: LiteralPart): Promise<void>;
  applyTextStyle(groupLabel: string, option: TextStyleOption): Promise<void>;
  undo(editId: string): Promise<void>;
}
