import { useEffect, useEffectEvent, useState } from 'react';
import type { PendingInspiration } from '../../../common/project/project-scaffold.ts';
import { dropPendingInspiration } from '../../bridge/guidance.ts';
import { useStore } from '../../store/store.ts';
import { endsWithPage } from '../../workspace/leaving.ts';
import { departures } from '../../workspace/project.ts';
import { createTokenAgent, type TokenAgent } from '../generator/token-agent.ts';
import { INITIAL_STATE } from '../state/editor-state.ts';
import type { TokenEditor } from '../state/token-editor.ts';

export interface Generator {
  agent: TokenAgent;
  isOpen: boolean;
  /** Another number is another conversation. */
  opening: number;
  /** Begins anew, with `start` when there is something to begin with. */
  open: (start?: (agent: TokenAgent) => void) => void;
  close: () => void;
  /** The preview stands there with what the agent has made. */
  noteLookSeen: () => void;
}

/** The look of a new project is being matched, or is there to be looked at, or the designer has seen it in the preview. */
export type FirstRunStage = 'running' | 'shown' | 'over';

interface Surroundings {
  editor: TokenEditor;
  firstRun: PendingInspiration | null;
  onFirstRun: (() => void) | undefined;
  onFirstRunStage: ((stage: FirstRunStage) => void) | undefined;
  /** The agent has written tokens. */
  onChange: () => void;
}

/** The page's token agent, and the panel that shows it in the preview's place. */
export function useGenerator({ editor, firstRun, onFirstRun, onFirstRunStage, onChange }: Surroundings): Generator {
  const [opening, setOpening] = useState(0);
  const [isOpen, setIsOpen] = useState(false);
  /** What the provider refused, until it is tried again. */
  const [refused, setRefused] = useState<PendingInspiration | null>(null);
  /** The look of a new project is being matched. */
  const [isFirst, setIsFirst] = useState(false);
  const [firstOpening, setFirstOpening] = useState<number | null>(null);
  const [agent] = useState(() =>
    createTokenAgent({
      activeBrand: () => editor.state.get().activeBrand,
      onTokensChanged() {
        void editor.refresh();
        onChange();
      },
    }),
  );
  useEffect(() => agent.reset, [agent]);
  useEffect(() => departures.subscribe(agent.stop), [agent]);
  useEffect(() => endsWithPage(() => agent.state.get().isRunning), [agent]);

  const open: Generator['open'] = (start) => {
    agent.reset();
    if (start) start(agent);
    else if (refused) agent.offer(refused);
    setRefused(null);
    setOpening((number) => number + 1);
    setIsOpen(true);
  };
  const close = () => {
    const { error, hasGenerated, request } = agent.state.get();
    setRefused(error !== null && !hasGenerated ? request : null);
    agent.reset();
    setIsOpen(false);
  };

  // The brand isn't known before.
  const isReady = useStore(editor.state, (now) => now.documents !== INITIAL_STATE.documents);
  // biome-ignore lint/correctness/useExhaustiveDependencies: `open` is another one with each drawing
  useEffect(() => {
    if (!firstRun || !isReady) return;
    onFirstRun?.();
    setIsFirst(true);
    setFirstOpening(opening + 1);
    open(() => {
      if (firstRun.hasBegun) agent.offer(firstRun);
      else void agent.generate(firstRun.prompt, firstRun.images);
    });
  }, [firstRun, isReady]);

  const isRunning = useStore(agent.state, (now) => now.isRunning);
  // It writes the values that the other modes begin with.
  useEffect(() => {
    if (isRunning) editor.setActiveMode(editor.state.get().defaultMode);
  }, [editor, isRunning]);
  const stage = firstOpening !== opening ? 'over' : isOpen && isRunning ? 'running' : 'shown';
  const tellStage = useEffectEvent(() => onFirstRunStage?.(stage));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each stage is told once
  useEffect(tellStage, [stage]);

  const hasSucceeded = useStore(agent.state, (now) => now.hasGenerated && !now.isRunning && now.error === null);
  useEffect(() => {
    // Whoever closes the form has thought better of it, unless it was refused. Without an answer it is offered again,
    // which does no harm.
    if (!isFirst || (isOpen ? !hasSucceeded : refused !== null)) return;
    setIsFirst(false);
    dropPendingInspiration().catch(() => {});
  }, [isFirst, isOpen, hasSucceeded, refused]);
  return { agent, isOpen, opening, open, close, noteLookSeen: () => setFirstOpening(null) };
}
