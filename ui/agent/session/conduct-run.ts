/*
 * Takes one request through the model. It picks the tools, may let a quick look around the project
 * write a brief, builds the opening from both, and hands that to `hearOut`. Events then come back
 * one by one and reach the narrator, the recorder, the event log and the run's state in that
 * order. When the model ends without an error, the marks are kept, and a new component gets a
 * closing message if the model gave none.
 */
import { isHostedProvider } from '../../../common/account/settings.ts';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ToolDefinition } from '../../../common/agent/model-messages.ts';
import { noteFiles } from '../checks/checked-files.ts';
import { withMissed } from '../prompts/requests.ts';
import { WRITING_TOOLS } from '../tools/catalogue.ts';
import { toolsOfRun } from '../tools/run-tools.ts';
import { createActivity } from './activity.ts';
import type { Heard } from './conversation.ts';
import type { CurrentRun } from './current-run.ts';
import { lineOfUnseenPictures, linesOfLostPlugins, type PicturesLeftOut } from './end-lines.ts';
import { runExplorationPrepass } from './exploration.ts';
import { hearOut } from './hear-out.ts';
import { keepingMarks } from './kept-marks.ts';
import { createNarrator } from './narration.ts';
import { openingOf } from './opening.ts';
import { callbacksOf } from './run-callbacks.ts';
import type { RunLists } from './run-lists.ts';
import { progressAfter } from './run-progress.ts';
import type { RunServices } from './run-services.ts';
import { buildCompletionMessage, summarizeToolResults, tellOfSilence } from './run-summary.ts';
import { type AgentRun, THINKING } from './session-state.ts';

/** Works until the model is done. Fails with the "AbortError" of a cancelled run. */
export async function conductRun(run: CurrentRun, lists: RunLists, services: RunServices): Promise<Heard> {
  const { kind, images, history, signal, state, artifact } = run;
  const { platform = {}, tokenLayers, recorder } = run.options;
  const { tools, exploring, auditIds } = toolsOfRun({
    disabledFeatures: platform.disabledFeatures ?? [],
    tokenLayers,
    platformYaml: platform.yaml ?? '',
    figmaAccounts: lists.figmaAccounts,
    pluginTools: lists.pluginTools,
  });
  state.set({ chatMessages: [...state.get().chatMessages, ...linesOfLostPlugins(lists.lostPlugins, state.get())] });
  const show = eventLog(run);
  const activityAfter = createActivity();
  const narrator = createNarrator(state, (message) => recorder?.onChatMessage?.(message));
  const isNew = !artifact.get().componentWritten;
  // `isNew` is read once, before the model works, while the artifact is read at each call. So this
  // turns true when a run that began without a written component has one in hand.
  const hasBuilt = () => isNew && artifact.get().component !== null;

  const request = withMissed(run.text, run.missed);
  // A generation can also go on from an earlier conversation that has written nothing yet. Its
  // history isn't empty then, and the look around is skipped.
  const isFirst = kind === 'generation' && history.length === 0;
  const brief = isFirst ? await explore(run, request, exploring, show, services) : null;
  const offered = new Set(tools.map(({ name }) => name));
  const profile = { ...platform, skills: lists.skills, packages: lists.packages, tokenLayers, tools: offered };
  const marks = keepingMarks(callbacksOf(run, auditIds, lists.scripts), services);
  const opening = await openingOf(run, request, profile, brief, services);
  try {
    const heard = await hearOut(services.runAgent, {
      ...opening,
      images,
      tools,
      toolCallbacks: marks.callbacks,
      signal,
      existingMessages: history,
      // The second opening is built against an empty history and fresh `known`, so it leans on
      // nothing that the model can no longer see. The run's own `known` changes only once
      // `onTaken` is called.
      async withoutHistory(refusal) {
        const { missed, known, onTaken } = run.startOver(refusal);
        const fresh = { ...run, history: [], known };
        const { userMessage } = await openingOf(fresh, withMissed(run.text, missed), profile, null, services);
        return { userMessage, onTaken };
      },
      onEvent(event) {
        // What was said stands before the calls that it announces.
        narrator.hear(event);
        recorder?.onAgentEvent?.(event);
        if (event.type === 'tool_result') noteFiles(event, artifact.get().component);
        if (event.type === 'tool_result' && !event.is_error && WRITING_TOOLS.has(event.name)) run.onWritten();
        show(event, { ...activityAfter(event), ...progressAfter(event) });
        if (event.type === 'pictures_left_out') tellOf(run, event);
        // `show` has run by now, so the events read below include this turn's, text pieces too. A
        // run that has built something new is left out here, because its message comes after
        // `hearOut`.
        if (event.type !== 'turn_complete' || narrator.hasSpoken() || hasBuilt()) return;
        const { events, cutOff } = state.get();
        narrator.sayInstead(summarizeToolResults(events) || (cutOff ? '' : tellOfSilence(events)));
      },
    });
    // Skipped when the model ended with an error, and also when `hearOut` throws.
    if (heard.error === null) await marks.keep();
    if (heard.error === null && hasBuilt() && !narrator.endedWithWords())
      narrator.sayInstead(buildCompletionMessage(artifact.get()));
    return heard;
  } finally {
    narrator.end();
  }
}

function tellOf({ state }: CurrentRun, left: PicturesLeftOut): void {
  state.set({ chatMessages: [...state.get().chatMessages, lineOfUnseenPictures(left)] });
}

type Show = (event: AgentEvent, change?: Partial<AgentRun>) => void;

function eventLog({ state }: CurrentRun): Show {
  // Pieces of text and tool input wait here, so that the list isn't copied for each one. Three
  // text pieces and then a tool start make one write of four events, in the order they came. The
  // `change` of a piece is still set at once.
  let heldBack: AgentEvent[] = [];
  return (event, change = {}) => {
    heldBack.push(event);
    if (event.type === 'text_delta' || event.type === 'tool_use_input_delta') return state.set(change);
    state.set({ ...change, events: [...state.get().events, ...heldBack] });
    heldBack = [];
  };
}

/** Only the hosted provider has a model that is fast enough to be worth the wait. */
async function explore(
  run: CurrentRun,
  description: string,
  tools: readonly ToolDefinition[],
  show: Show,
  services: RunServices,
): Promise<string | null> {
  // Settings that can't be read don't fail the run: the check below then gets no provider.
  const settings = await services.getSettings().catch(() => null);
  if (!isHostedProvider(settings?.provider)) return null;
  const looking = { activityLabel: 'Looking around the project…', hindrance: null, retryAt: null };
  run.state.set(looking);
  const activityAfter = createActivity();
  const onEvent = (event: AgentEvent) => {
    run.options.recorder?.onAgentEvent?.(event);
    const isNews = ['tool_use_start', 'rate_limit', 'retry', 'asked_again'].includes(event.type);
    // A tool result leaves the label of its tool standing. Other events that are no news bring
    // back the general one, and clear a hindrance that is over.
    show(event, isNews ? activityAfter(event) : event.type === 'tool_result' ? {} : looking);
  };
  try {
    return await runExplorationPrepass({ description, tools, signal: run.signal, onEvent }, services);
  } finally {
    // Also after a failure, so that no notice of a retry from the look around outlives it.
    run.state.set({ activityLabel: THINKING, hindrance: null, retryAt: null });
  }
}
