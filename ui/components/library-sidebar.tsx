/*
 * Draws the list of a platform's components and recipes, and lets the user search it, open from it
 * and delete from it. The names from useLibraryLists are joined with the stories by buildLibrary
 * and narrowed by searchLibrary; the resulting sections feed the tree, the Enter key and the
 * choice of where focus goes after a deletion. What is open and whether the sidebar is collapsed
 * belong to the parent, while the search text and the pending deletion are kept here. Deletions
 * asked for in the tree and in the notices about shared names end in the same dialog, but are
 * followed up differently.
 */
import './library-sidebar.css';
import { Library } from 'lucide-react';
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { NameTwice } from '../../common/components/components.ts';
import { DEFAULT_COMPONENTS_DIR } from '../../common/platforms/platform-conventions.ts';
import { Alert, Button, Icon, Skeleton } from '../kit/kit.ts';
import { lazily } from '../store/lazily.tsx';
import type { DocView, LibrarySelection, OpenDoc } from '../workspace/documents.ts';
import type { LibraryLists } from '../workspace/library-lists.ts';
import { componentDeletionPaths } from './library/component-deletion-paths.ts';
import {
  type ArtifactKind,
  artifactKey,
  buildLibrary,
  firstFound,
  type LibrarySection,
  type LibraryStory,
  nextArtifact,
  searchLibrary,
} from './library/library-lines.ts';
import { LibrarySearch, useSearchShortcut } from './library/library-search.tsx';
import { LibraryTree } from './library/library-tree.tsx';
import { SharedName } from './library/shared-name.tsx';
import { useLibraryLists } from './library/use-library-lists.ts';

/**
 * The dynamic import leaves the dialog's module out of what the sidebar itself loads.
 */
const DeleteComponentDialog = lazily(
  async () => (await import('./library/delete-component-dialog.tsx')).DeleteComponentDialog,
);

export interface LibrarySidebarProps {
  platformId: string;
  /** The components folder, relative to the library. */
  componentsRel?: string;
  /** The platform keeps all components in one folder. */
  flatLayout?: boolean;
  /** Where the platform's library lies in the project, when it has a place of its own. */
  libraryRoot?: string | null;
  /** A change reads the lists again. */
  refreshKey?: unknown;
  /** A change scrolls to the open document. */
  revealKey?: unknown;
  /** The open document. */
  selectedName?: string | null;
  /**
   * Part of the open document's identity: a component and a recipe may have the same name, and
   * artifactKey tells them apart by kind.
   */
  selectedKind?: ArtifactKind;
  /** Every story that the canvas knows; null while it knows none. */
  stories?: LibraryStory[] | null;
  /** The canvas can show the platform's stories. */
  hasCanvas?: boolean;
  /**
   * Tells the open story's leaf from its siblings. Leaves without a story, such as the spec, are
   * matched by `view` alone.
   */
  selectedStoryId?: string | null;
  view: DocView;
  /** Why no other document can be opened now. */
  locked?: string | null;
  onSelect: (selection: LibrarySelection) => void;
  /** Told after a component was deleted. Without it none can be. */
  onDelete?: (name: string) => void;
  /**
   * Held by the parent. The sidebar only asks for a change through onCollapsedChange, so without
   * that callback it stays as it is.
   */
  collapsed?: boolean;
  onCollapsedChange?: (collapsed: boolean) => void;
}

/** The components and recipes of the active platform's library. */
export function LibrarySidebar({
  platformId,
  componentsRel = DEFAULT_COMPONENTS_DIR,
  flatLayout = false,
  libraryRoot = null,
  refreshKey,
  revealKey,
  selectedName = null,
  selectedKind = 'component',
  stories = null,
  hasCanvas = true,
  selectedStoryId: storyId = null,
  view,
  locked = null,
  onSelect,
  onDelete,
  collapsed = false,
  onCollapsedChange,
}: LibrarySidebarProps) {
  const { lists, reload, dropComponent } = useLibraryLists(platformId, refreshKey);
  // Null `components` means that no list has come yet, and leads to the skeleton or the failure.
  // An empty list is an answer, and leads to the text that there is nothing.
  const { components, recipes, failure } = lists;
  const [search, setSearch] = useState('');
  useNewArtifact(lists, selectedName, () => setSearch(''));
  // A `place` is set only from a shared-name notice, where the name alone doesn't say which
  // component is meant.
  const [toDelete, setToDelete] = useState<{ name: string; place?: string } | null>(null);
  const sidebar = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  // The search field isn't mounted while the rail stands in for the sidebar, so the callback asks
  // the parent to open it.
  useSearchShortcut(field, () => collapsed && onCollapsedChange?.(false));

  // searchLibrary and firstFound expect this form: “ But ” becomes “but”, and mere spaces count as
  // no search.
  const needle = search.trim().toLowerCase();
  // Doesn't depend on the needle, so typing repeats only the search below. The counts at the foot
  // also need this unsearched library.
  const library = useMemo(() => buildLibrary(components ?? [], recipes, stories), [components, recipes, stories]);
  const sections = useMemo(() => searchLibrary(library, needle), [library, needle]);

  const focusFirstRow = () => sidebar.current?.querySelector<HTMLElement>('[data-row]')?.focus();
  // Gives nothing where the artifact has no row in the page. The key goes into a quoted selector,
  // where an unescaped quote in a name would end the string early.
  const rowOf = (artifact: OpenDoc | undefined) =>
    artifact && sidebar.current?.querySelector<HTMLElement>(`[data-row="${CSS.escape(artifactKey(artifact))}"]`);
  // With an empty needle or no match, nothing opens and focus stays in the field.
  const openFirst = () => {
    const first = needle === '' ? null : firstFound(sections, needle);
    if (!first) return;
    focusFirstRow();
    onSelect(first);
  };

  // Has to stay below all the hooks, since React needs the same ones in the same order on each
  // render. The search text outlasts collapsing, because the state belongs to this component and
  // not to the field.
  if (collapsed) return <LibraryRail onOpen={() => onCollapsedChange?.(false)} />;
  return (
    <div ref={sidebar} className="library-sidebar">
      <LibrarySearch
        field={field}
        text={search}
        onTextChange={setSearch}
        onLeave={focusFirstRow}
        onEnter={openFirst}
        onHide={() => onCollapsedChange?.(true)}
      />
      {failure !== null && <ListingFailure reason={failure} onRetry={reload} />}
      {(hasCanvas ? leftOutOf(lists.twice, stories, componentsRel) : lists.twice).map((twice) => (
        <SharedName
          key={twice.name}
          {...twice}
          platformId={platformId}
          onDelete={(place) => setToDelete({ name: twice.name, place })}
          onRenamed={reload}
        />
      ))}
      {sections.length > 0 ? (
        <LibraryTree
          sections={sections}
          needle={needle}
          open={{ doc: selectedName === null ? null : { name: selectedName, kind: selectedKind }, view, storyId }}
          revealKey={revealKey}
          onSelect={onSelect}
          onDelete={onDelete && ((name) => setToDelete({ name }))}
        />
      ) : (
        <div className="library-sidebar__scroller">
          {components !== null && (
            <p className="library-sidebar__nothing" role="status">
              {needle ? `Nothing matches “${search.trim()}”.` : 'No components or recipes yet.'}
            </p>
          )}
          {components === null && failure === null && <Skeleton className="library-sidebar__waiting" lines={6} />}
        </div>
      )}
      {/* Where nothing moves when it comes. */}
      {locked !== null ? (
        <p className="library-sidebar__foot" role="status">
          {locked}
        </p>
      ) : (
        components !== null && <LibraryCounts library={library} hasStories={stories !== null} />
      )}
      {toDelete !== null && (
        <DeleteComponentDialog
          {...toDelete}
          platformId={platformId}
          pathsIn={(folder) =>
            componentDeletionPaths(platformId, toDelete.name, componentsRel, flatLayout, libraryRoot, folder)
          }
          onClose={() => setToDelete(null)}
          onDeleted={(names) => {
            // Another component still has this name. Dropping the name from the lists or telling
            // the parent that it went would hit that one too, so the lists are read again instead.
            if (toDelete.place !== undefined) {
              setToDelete(null);
              reload();
              return;
            }
            // Worked out before the names are dropped, while the sections still hold the place of
            // what went. Of Button, Card and Dialog, deleting Card leads to Dialog; deleting
            // Dialog leads to the first recipe, or to Card if there is none.
            const next = nextArtifact(sections, names);
            // Renders the closed dialog and the shortened tree at once. With an ordinary update,
            // the focus call below would still search the old rows.
            flushSync(() => {
              setToDelete(null);
              for (const name of names) {
                dropComponent(name);
                onDelete?.(name);
              }
            });
            // The row that the question came from is gone.
            (rowOf(next) ?? field.current)?.focus();
          }}
        />
      )}
    </div>
  );
}
LibrarySidebar.displayName = 'LibrarySidebar';

/** A search from before would hide what was just made. */
function useNewArtifact({ components, recipes }: LibraryLists, openName: string | null, onNew: () => void) {
  // Null until the first lists come, so that nothing in them counts as new.
  const known = useRef<ReadonlySet<string> | null>(null);
  // An effect event sees the latest open name and callback without making the effect run again
  // when they change.
  const tell = useEffectEvent((names: ReadonlySet<string>) => {
    // If Button was known and the lists now hold Button and Card, the search is cleared only if
    // Card is the open document.
    if (known.current && openName && names.has(openName) && !known.current.has(openName)) onNew();
    known.current = names;
  });
  // Lists that haven't come are skipped; taken as empty, they would make every name look new
  // afterwards.
  useEffect(() => {
    if (components) tell(new Set([...components, ...recipes]));
  }, [components, recipes]);
}

/**
 * Stands above the tree and doesn't replace it: sections that are already there stay usable.
 */
function ListingFailure({ reason, onRetry }: { reason: string; onRetry: () => void }) {
  return (
    <Alert
      variant="error"
      inverted
      className="library-sidebar__failure"
      heading="The components can’t be listed"
      action={
        <Button variant="secondary" size="small" inverted onClick={onRetry}>
          Try again
        </Button>
      }
    >
      {reason}
    </Alert>
  );
}

/** Those of which the canvas shows only one: their stories have one title. Without a canvas, that holds for all. */
function leftOutOf(
  twice: readonly NameTwice[],
  stories: readonly LibraryStory[] | null,
  componentsRel: string,
): NameTwice[] {
  // The closing slash keeps “atoms/Button” from matching a story in “atoms/ButtonGroup”.
  const isShown = (folder: string) =>
    stories?.some(({ importPath }) => importPath.includes(`${componentsRel}/${folder}/`));
  // With two folders, a pair is kept if stories come from exactly one of them. If both or neither
  // have stories, no notice appears.
  return stories === null ? [] : twice.filter(({ folders }) => folders.some(isShown) && !folders.every(isShown));
}

function LibraryRail({ onOpen }: { onOpen: () => void }) {
  return (
    <button
      type="button"
      className="library-sidebar__rail"
      title="Show the library (/ to search)"
      aria-label="Show the library"
      onClick={onOpen}
    >
      <Icon icon={Library} size="small" />
      Library
    </button>
  );
}

/** The whole library, whatever is being searched for. */
function LibraryCounts({ library, hasStories }: { library: LibrarySection[]; hasStories: boolean }) {
  const artifacts = library.flatMap((section) => section.artifacts);
  const components = artifacts.filter(({ kind }) => kind === 'component').length;
  // buildLibrary makes only two kinds, so whatever isn't a component is a recipe.
  const recipes = artifacts.length - components;
  const stories = artifacts.flatMap(({ leaves }) => leaves).filter(({ storyId }) => storyId !== undefined).length;
  return (
    <p className="library-sidebar__foot">
      <strong>{components}</strong> {components === 1 ? 'component' : 'components'}
      {recipes > 0 && ` · ${recipes} ${recipes === 1 ? 'recipe' : 'recipes'}`}
      {hasStories && stories > 0 && ` · ${stories} ${stories === 1 ? 'story' : 'stories'}`}
    </p>
  );
}
