/** A component or recipe that is open on the stage, with a tab of its own. */
export interface OpenDoc {
  name: string;
  kind: 'component' | 'recipe';
}

/** What the stage shows of the open document: the live preview, or its spec. */
export type DocView = 'preview' | 'spec';

export function isSameDoc(one: OpenDoc | null, other: OpenDoc | null): boolean {
  return one !== null && other !== null && one.name === other.name && one.kind === other.kind;
}
