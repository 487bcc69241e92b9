import { useEffect, useEffectEvent, useMemo } from 'react';
import { type CanvasStoryEntry, matchComponentStories } from '../../../common/canvas/protocol.ts';
import { type Store, useStore } from '../../store/store.ts';
import { documents } from '../../workspace/documents.ts';
import { componentNames, libraryLists } from '../../workspace/library-lists.ts';
import { selectedStory } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { BOARD_STATES, boardAxes, boardRows } from './board-rows.ts';
import type { StageView } from './stage-view.ts';

/** Every story that belongs to the component. */
export function useComponentStories({ state }: CanvasBridge, componentName: string): CanvasStoryEntry[] {
  const stories = useStore(state, (now) => now.stories);
  const library = useStore(libraryLists, componentNames);
  return useMemo(() => matchComponentStories(stories ?? [], componentName, library), [stories, componentName, library]);
}

/** Shows the story that the library asked for as soon as there is one, and else always one of the component's own. */
export function useStoryChoice(
  bridge: CanvasBridge,
  view: Store<StageView>,
  stories: CanvasStoryEntry[],
  onOpenElsewhere: (story: CanvasStoryEntry) => void,
): void {
  const selectedId = useStore(bridge.state, (now) => now.selectedId);
  const requestedId = useStore(documents, (now) => now.requestedStoryId);
  useEffect(() => {
    const { hanging } = bridge.state.get();
    const first = stories.find(({ id }) => !hanging.includes(id)) ?? stories[0];
    if (!first) return;
    const has = (id: string | null) => stories.some((story) => story.id === id);
    if (requestedId !== null && has(requestedId)) {
      showAlone(bridge, view, requestedId);
      documents.set({ requestedStoryId: null });
    } else if (!has(selectedId)) {
      bridge.selectStory(first.id);
    }
  }, [bridge, view, stories, selectedId, requestedId]);
  const open = useEffectEvent((id: string) => {
    const other = bridge.state.get().stories?.find((story) => story.id === id && !stories.includes(story));
    if (other) onOpenElsewhere(other);
    else showAlone(bridge, view, id);
  });
  useEffect(() => {
    bridge.onOpenStory((id) => open(id));
    return () => bridge.onOpenStory(null);
  }, [bridge]);
}

function showAlone(bridge: CanvasBridge, view: Store<StageView>, id: string): void {
  view.set({ isBoard: false });
  // Before the story, or the canvas would render the whole board once more.
  bridge.setBoard(null);
  bridge.showHeldBack(id);
  bridge.selectStory(id);
}

export interface BoardChoice {
  /** The component's stories, or those of the whole library while it has none. */
  stories: CanvasStoryEntry[];
  /** The args that can make the rows. */
  axes: string[];
  /** Null while each story is a row. */
  axis: string | null;
}

/** What a board can show, and the board itself while the designer wants one. */
export function useBoard(bridge: CanvasBridge, view: Store<StageView>, own: CanvasStoryEntry[]): BoardChoice {
  const all = useStore(bridge.state, (now) => now.stories);
  const selected = useStore(bridge.state, selectedStory);
  const args = useStore(bridge.state, (now) => now.args);
  const { isBoard, hasStates, axis: wanted } = useStore(view, (now) => now);
  const stories = useMemo(() => (own.length > 0 ? own : (all ?? [])), [own, all]);
  const axes = useMemo(() => boardAxes(selected), [selected]);
  const axis = wanted !== null && axes.includes(wanted) ? wanted : null;

  const board = useMemo(() => {
    if (!isBoard) return null;
    return boardRows({ stories, selected, args, axis, states: hasStates ? BOARD_STATES : [] });
  }, [isBoard, stories, selected, args, axis, hasStates]);
  useEffect(() => bridge.setBoard(board), [bridge, board]);
  return { stories, axes, axis };
}
