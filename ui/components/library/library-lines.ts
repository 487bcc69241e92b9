import { type CanvasStoryEntry, storiesByComponent } from '../../../common/canvas/protocol.ts';
import type { TreeRow } from '../../kit/kit.ts';
import type { DocView, LibrarySelection, OpenDoc } from '../../workspace/documents.ts';

export type ArtifactKind = OpenDoc['kind'];
/** What the library shows of a story. */
export type LibraryStory = Pick<CanvasStoryEntry, 'id' | 'name' | 'componentName' | 'importPath' | 'argsLive'>;

/** One of the things that an artifact can be opened at. */
export interface LibraryLeaf {
  label: string;
  view: DocView;
  storyId?: string;
  /** The story's layout doesn't follow the controls. */
  isFixed?: boolean;
}

export interface LibraryArtifact extends OpenDoc {
  leaves: LibraryLeaf[];
  /** A story was found by its name, so the leaves show whatever the user had folded. */
  isForcedOpen?: boolean;
}

export interface LibrarySection {
  kind: ArtifactKind;
  label: string;
  artifacts: LibraryArtifact[];
}

export const artifactKey = ({ kind, name }: OpenDoc) => `${kind}:${name}`;

/** Without stories there is one leaf for the preview of each artifact. */
export function buildLibrary(
  components: readonly string[],
  recipes: readonly string[],
  stories: readonly LibraryStory[] | null,
): LibrarySection[] {
  const storiesOf = storiesByComponent(stories ?? [], [...components, ...recipes]);
  const section = (kind: ArtifactKind, label: string, names: readonly string[]): LibrarySection => ({
    kind,
    label,
    artifacts: names.map((name) => ({ kind, name, leaves: leavesOf(storiesOf(name)) })),
  });
  return [section('component', 'Components', components), section('recipe', 'Recipes', recipes)];
}

function leavesOf(stories: LibraryStory[]): LibraryLeaf[] {
  const previews = stories.map(({ id, name, argsLive }): LibraryLeaf => {
    return { label: name, view: 'preview', storyId: id, isFixed: !argsLive };
  });
  return [{ label: 'Spec', view: 'spec' }, ...(previews.length > 0 ? previews : [PREVIEW_LEAF])];
}

const PREVIEW_LEAF: LibraryLeaf = { label: 'Preview', view: 'preview' };

/** What takes the place of components that go: what follows the first of them, or else stands before it. */
export function nextArtifact(sections: LibrarySection[], gone: readonly string[]): LibraryArtifact | undefined {
  const artifacts = sections.flatMap((section) => section.artifacts);
  const goes = ({ kind, name }: OpenDoc) => kind === 'component' && gone.includes(name);
  const place = artifacts.findIndex(goes);
  return artifacts.slice(place).find((one) => !goes(one)) ?? artifacts[place - 1];
}

/** The needle comes trimmed and in lower case. In each section, what it names whole or begins stands first. */
export function searchLibrary(library: LibrarySection[], needle: string): LibrarySection[] {
  const sections = needle === '' ? library : library.map((section) => searchSection(section, needle));
  return sections.filter(({ artifacts }) => artifacts.length > 0);
}

function searchSection(section: LibrarySection, needle: string): LibrarySection {
  const artifacts = section.artifacts.flatMap((artifact) => {
    const found = artifact.leaves.filter((leaf) => leaf.storyId && contains(leaf.label, needle));
    const isNamed = contains(artifact.name, needle);
    if (!isNamed && found.length === 0) return [];
    return { ...artifact, leaves: isNamed ? artifact.leaves : found, isForcedOpen: found.length > 0 };
  });
  return { ...section, artifacts: artifacts.toSorted((one, other) => rankOf(one, needle) - rankOf(other, needle)) };
}

function rankOf({ name }: LibraryArtifact, needle: string): number {
  const text = name.toLowerCase();
  return text === needle ? 0 : text.startsWith(needle) ? 1 : text.includes(needle) ? 2 : 3;
}

/** What a search leads to first: a component or recipe, or its story where only that was found. */
export function firstFound([section]: LibrarySection[], needle: string): LibrarySelection | null {
  const artifact = section?.artifacts[0];
  if (!artifact) return null;
  const { name, kind, leaves } = artifact;
  const storyId = contains(name, needle) ? undefined : leaves[0]?.storyId;
  return { name, kind, view: 'preview', ...(storyId !== undefined && { storyId }) };
}

const contains = (text: string, needle: string) => text.toLowerCase().includes(needle);

/** A line of the tree as it is drawn, all of one height. */
export type LibraryLine = HeadLine | ArtifactRow | LeafRow;
export type LibraryRow = ArtifactRow | LeafRow;

interface HeadLine {
  type: 'head';
  key: string;
  section: LibrarySection;
  isOpen: boolean;
}

export interface ArtifactRow extends TreeRow {
  type: 'artifact';
  artifact: LibraryArtifact;
  isExpanded: boolean;
}

export interface LeafRow extends TreeRow {
  type: 'leaf';
  artifact: LibraryArtifact;
  leaf: LibraryLeaf;
}

/** The lines that are open to view, top to bottom. */
export function libraryLines(
  sections: LibrarySection[],
  expanded: ReadonlySet<string>,
  isSectionOpen: (kind: ArtifactKind) => boolean,
): LibraryLine[] {
  return sections.flatMap((section) => {
    const isOpen = isSectionOpen(section.kind);
    const head: HeadLine = { type: 'head', key: section.kind, section, isOpen };
    return isOpen ? [head, ...section.artifacts.flatMap((one, index) => artifactRows(section, one, index))] : [head];
  });

  function artifactRows({ artifacts }: LibrarySection, artifact: LibraryArtifact, index: number): LibraryRow[] {
    const key = artifactKey(artifact);
    const isExpanded = artifact.isForcedOpen || expanded.has(key);
    const row: ArtifactRow = {
      type: 'artifact',
      key,
      level: 1,
      artifact,
      isExpanded,
      position: index + 1,
      siblings: artifacts.length,
    };
    if (!isExpanded) return [row];
    const leaves = artifact.leaves.map((leaf, place): LeafRow => {
      const id = leaf.storyId ?? leaf.view;
      return {
        type: 'leaf',
        key: `${key}/${id}`,
        level: 2,
        artifact,
        leaf,
        position: place + 1,
        siblings: artifact.leaves.length,
      };
    });
    return [row, ...leaves];
  }
}

/** What is open, and what the stage shows of it. */
export interface OpenPlace {
  doc: OpenDoc | null;
  view: DocView;
  storyId: string | null;
}

export const isOpenArtifact = (artifact: OpenDoc, { doc }: OpenPlace) =>
  doc !== null && artifactKey(artifact) === artifactKey(doc);

export function isSelectedLeaf({ artifact, leaf }: LeafRow, open: OpenPlace): boolean {
  if (!isOpenArtifact(artifact, open) || leaf.view !== open.view) return false;
  return leaf.storyId === undefined || leaf.storyId === open.storyId;
}

/** The one row that Tab leads to: what is open where it shows, else the first. */
export function tabStop(rows: LibraryRow[], open: OpenPlace): LibraryRow | undefined {
  return (
    rows.find((row) => row.type === 'leaf' && isSelectedLeaf(row, open)) ??
    rows.find((row) => row.type === 'artifact' && isOpenArtifact(row.artifact, open)) ??
    rows[0]
  );
}
