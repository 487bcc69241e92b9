/*
 * Draws the library as one scrolled list of lines of equal height, of which only a part is in the
 * DOM. Sections, unfolded artifacts and folded heads are flattened into `lines`, and the index of
 * a line times TREE_LINE is its position. Clicks and keys both end in `press`, `toggle` or
 * `remove`, which change what is unfolded or report to the caller. The selection itself comes back
 * through `open`, which unfolds the document and scrolls it into sight.
 */
import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { TREE_LINE, TreeHead, useTreeKeys, useViewWindow } from '../../kit/kit.ts';
import type { LibrarySelection } from '../../workspace/documents.ts';
import {
  type ArtifactKind,
  artifactKey,
  isOpenArtifact,
  isSelectedLeaf,
  type LibraryRow,
  type LibrarySection,
  libraryLines,
  type OpenPlace,
  tabStop,
} from './library-lines.ts';
import { ArtifactRowItem, LeafRowItem } from './library-row.tsx';

interface LibraryTreeProps {
  sections: LibrarySection[];
  /** What is being searched for; empty when nothing is. */
  needle: string;
  open: OpenPlace;
  /** A change brings the open document into view again. */
  revealKey?: unknown;
  onSelect: (selection: LibrarySelection) => void;
  onDelete?: ((name: string) => void) | undefined;
}

/** Draws the lines in sight, and those that the keyboard needs. */
export function LibraryTree({ sections, needle, open, revealKey, onSelect, onDelete }: LibraryTreeProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const { from, to } = useViewWindow(scroller);
  const [expanded, setExpanded] = useExpandedArtifacts(open);
  const [folded, setFolded] = useState<ReadonlySet<ArtifactKind>>(new Set());
  // A search overrides the folded heads, so that a hit can't hide in a folded section. The folds
  // are kept and apply again afterwards.
  const lines = libraryLines(sections, expanded, (kind) => needle !== '' || !folded.has(kind));
  const rows = lines.filter((line) => line.type !== 'head');
  const openKey = open.doc && artifactKey(open.doc);
  // Counted among all lines, heads included, because it becomes a scroll position. It is -1 when
  // nothing is open or its line isn't listed.
  const place = lines.findIndex(({ key }) => key === openKey);
  // Holds whether there is a search, not its text: going from "b" to "bu" is no new occasion, but
  // starting or clearing a search is.
  const occasion = `${openKey} ${revealKey} ${needle === ''}`;
  useLineInSight(scroller, place, { occasion, needle, sections, height: to - from });

  const toggle = (row: LibraryRow) => setExpanded(toggled(expanded, row.key));
  // A leaf is selected, an open artifact folds or unfolds, and any other artifact opens with its
  // preview while the rest fold.
  const press = (row: LibraryRow) => {
    const { name, kind } = row.artifact;
    if (row.type === 'leaf') {
      const { view, storyId } = row.leaf;
      onSelect({ name, kind, view, ...(storyId !== undefined && { storyId }) });
    } else if (isOpenArtifact(row.artifact, open)) {
      toggle(row);
    } else {
      setExpanded(new Set([row.key]));
      onSelect({ name, kind, view: 'preview' });
    }
  };
  // The Delete key arrives here for whatever row has the focus, so leaves and recipes are turned
  // away.
  const remove = ({ type, artifact: { kind, name } }: LibraryRow) => {
    if (type === 'artifact' && kind === 'component') onDelete?.(name);
  };
  const { focusedKey, treeProps } = useTreeKeys(scroller, rows, { press, toggle, remove });

  const stop = tabStop(rows, open)?.key;
  const drawn = lines
    .map((line, index) => ({ line, top: index * TREE_LINE }))
    .filter(({ line, top }) => (top + TREE_LINE > from && top < to) || line.key === stop || line.key === focusedKey);
  const drawRow = (row: LibraryRow, top: number) => {
    const props = { needle, style: { top }, isStop: row.key === stop, onClick: () => press(row) };
    if (row.type === 'leaf') {
      return <LeafRowItem {...props} key={row.key} row={row} isOpen={isSelectedLeaf(row, open)} />;
    }
    const { name, kind } = row.artifact;
    return (
      <ArtifactRowItem
        {...props}
        key={row.key}
        row={row}
        isOpen={isOpenArtifact(row.artifact, open)}
        onToggle={() => toggle(row)}
        onDelete={onDelete && kind === 'component' ? () => onDelete(name) : undefined}
      />
    );
  };
  // The full height of the list is reserved, so the scrollbar is right though few lines exist.
  return (
    <div ref={scroller} className="library-sidebar__scroller">
      <div className="library-sidebar__lines" style={{ height: lines.length * TREE_LINE }}>
        {/* A tree may hold nothing but its items, so the sections' heads lie beside it and show in its gaps. */}
        {drawn.map(
          ({ line, top }) =>
            line.type === 'head' && (
              <TreeHead
                key={line.key}
                className="library-sidebar__head"
                style={{ top }}
                label={line.section.label}
                count={line.section.artifacts.length}
                isOpen={line.isOpen}
                onClick={() => setFolded(toggled(folded, line.section.kind))}
              />
            ),
        )}
        <div {...treeProps} role="tree" aria-label="Components and recipes" tabIndex={-1}>
          {drawn.map(({ line, top }) => line.type !== 'head' && drawRow(line, top))}
        </div>
      </div>
    </div>
  );
}
LibraryTree.displayName = 'LibraryTree';

/** A document that is opened unfolds, and all others fold. */
function useExpandedArtifacts({ doc }: OpenPlace) {
  const opened = doc && artifactKey(doc);
  const [followed, setFollowed] = useState<string | null>(null);
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  // Set while rendering, so React renders again before anything is painted with the old folds.
  // `followed` ends the loop after one round, and leaves the user's own folding alone until
  // another document opens.
  if (opened !== followed) {
    setFollowed(opened);
    if (opened) setExpanded(new Set([opened]));
  }
  return [expanded, setExpanded] as const;
}

interface Sight {
  /** A new one brings the line into sight… */
  occasion: string;
  /** …but a new search begins with what was found first. */
  needle: string;
  /** Stories that are found later, or the files of others, may push the line away. */
  sections: LibrarySection[];
  /** Without one the panel is hidden, and can't scroll. */
  height: number;
}

function useLineInSight(scroller: RefObject<HTMLElement | null>, place: number, sight: Sight) {
  const { occasion, needle, sections, height } = sight;
  // The empty occasion differs from any real one, so a document that is open at the start is
  // brought into sight too.
  const last = useRef({ occasion: '', needle, sections, place });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the panel may have been hidden before
  useLayoutEffect(() => {
    const element = scroller.current;
    // Returns before `last` is written, so what is due waits until the panel shows and its height
    // runs this again.
    if (!element?.clientHeight) return;
    const before = last.current;
    const isInSight = (line: number) => {
      const top = line * TREE_LINE - element.scrollTop;
      return line !== -1 && top >= 0 && top + TREE_LINE <= element.clientHeight;
    };
    // While the line isn't listed the old occasion is kept, so the scroll is still made once the
    // line turns up.
    last.current = { occasion: place === -1 ? before.occasion : occasion, needle, sections, place };
    if (needle !== '' && needle !== before.needle) element.scrollTop = 0;
    else if (place === -1) return;
    else if (occasion !== before.occasion) {
      // Puts the line a third of the way down: 200px below the top in a panel 600px high.
      if (!isInSight(place)) element.scrollTop = place * TREE_LINE - element.clientHeight / 3;
    } else if (sections !== before.sections && isInSight(before.place)) {
      // If the line moves from place 10 to 14, the list scrolls four lines further and the line
      // seems to stand still. One the user had scrolled away from is left alone.
      element.scrollTop += (place - before.place) * TREE_LINE;
    }
  }, [scroller, place, occasion, needle, sections, height]);
}

/**
 * Returns a new set and leaves the old one as it is, since React would take the same set for no
 * change.
 */
function toggled<Key>(keys: ReadonlySet<Key>, key: Key): ReadonlySet<Key> {
  return keys.has(key) ? new Set([...keys].filter((other) => other !== key)) : new Set([...keys, key]);
}
