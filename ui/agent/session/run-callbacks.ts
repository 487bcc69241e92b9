import { ownWords } from '../../../common/agent/own-words.ts';
import { compactName } from '../../../common/components/component-names.ts';
import type { ProjectScript } from '../../../common/project/project-scripts.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import type { ToolCallbacks } from '../tools/tool-callbacks.ts';
import { planInReview, updatePlan } from './agent-plan.ts';
import type { Questions } from './conversation.ts';
import type { CurrentRun } from './current-run.ts';
import type { ChatMessage } from './session-state.ts';

/** How the tools of a run reach the screens. */
export function callbacksOf(
  run: CurrentRun,
  auditIds: ReadonlySet<string>,
  scripts: readonly ProjectScript[],
): ToolCallbacks {
  const { options } = run;
  const takeInHand = inHand(run);
  return {
    auditIds,
    scriptWhitelist: scripts,
    known: run.known,
    runsEveryCommand: () => run.state.get().autoApproveCommands,
    designerWords: () => wordsOf(run.state.get().chatMessages),
    // The files are on disk, whatever has become of the run.
    onSpecUpdated(name, yaml) {
      takeInHand('component', name, { spec: yaml });
      options.onFilesWritten?.();
    },
    onComponentWritten(name, tsx, css, stories) {
      takeInHand('component', name, { componentWritten: true, component: { tsx, css, stories } });
      options.onFilesWritten?.();
    },
    onRecipeWritten(name, tsx, css, stories, spec) {
      takeInHand('recipe', name, { componentWritten: true, component: { tsx, css, stories }, spec });
      options.onFilesWritten?.();
    },
    onTokensChanged: options.onTokensChanged,
    onGitChanged: options.onGitChanged,
    ...(run.questions && questionsOf(run, run.questions)),
  };
}

/** Without what the studio has added from the canvas, where a component may say anything. */
const wordsOf = (messages: readonly ChatMessage[]) =>
  messages.flatMap(({ role, text }) => (role === 'user' ? [ownWords(text)] : [])).join('\n');

/**
 * What the run writes comes into hand. It may write several artifacts in turn, and what it has written of one must never
 * be shown, or saved, as another's.
 */
function inHand(run: CurrentRun) {
  type Texts = Pick<Artifact, 'component' | 'spec'>;
  const written = new Map<string, Texts>();
  return (kind: Artifact['artifactKind'], name: string, change: Partial<Artifact>) => {
    const now = run.artifact.get();
    const key = `${kind} ${compactName(name)}`;
    const isInHand = key === `${now.artifactKind} ${compactName(now.componentName)}`;
    const before = isInHand ? now : (written.get(key) ?? { component: null, spec: '' });
    const { component = before.component, spec = before.spec, componentWritten } = change;
    const texts = { component: component && withUnchanged(component, before.component), spec };
    written.set(key, texts);
    if (run.isQuiet && !isInHand) return;
    run.artifact.set({
      artifactKind: kind,
      // A spec is named in PascalCase, whatever its component's folder is called.
      componentName: isInHand && !componentWritten ? now.componentName : name,
      ...(componentWritten && { componentWritten }),
      ...texts,
    });
  };
}

type ArtifactFiles = NonNullable<Artifact['component']>;

/** A tool answers with empty texts for the files that it left as they were. */
function withUnchanged(files: ArtifactFiles, before: Artifact['component']): ArtifactFiles {
  return { ...files, css: files.css || before?.css || '', stories: files.stories || before?.stories || '' };
}

/** What a run asks after its end is answered at once: nobody would see it. */
function questionsOf(run: CurrentRun, { questionnaire, plan, permission }: Questions): ToolCallbacks {
  return {
    onQuestionnairePresented(request, answer) {
      // An iteration is about something that is there already.
      if (run.kind === 'iteration' || run.signal.aborted) return answer({ status: 'skipped' });
      questionnaire.ask(answer);
      const fieldCount = request.sections.reduce((sum, { fields }) => sum + fields.length, 0);
      run.options.recorder?.onQuestionnaire?.('presented', fieldCount);
      run.state.set({ pendingQuestionnaire: request, activityLabel: 'Waiting for your answers…' });
    },
    onPlanPresented(proposal, answer) {
      if (run.signal.aborted) return answer({ status: 'cancelled' });
      plan.ask(answer);
      run.state.set({ activePlan: planInReview(proposal), activityLabel: 'Waiting for your word on the plan…' });
    },
    onPlanStepUpdated(update) {
      const updated = updatePlan(run.signal.aborted ? null : run.state.get().activePlan, update);
      if (typeof updated === 'string') return updated;
      run.state.set({ activePlan: updated });
      return null;
    },
    onScriptPermissionRequested(request, answer) {
      if (run.signal.aborted) return answer({ status: 'denied' });
      const { autoApproveCommands: autoApproved, chatMessages, commandRequests } = run.state.get();
      const status = autoApproved ? 'approved' : 'pending';
      const record = {
        id: `cmd-${commandRequests.length + 1}`,
        request,
        status,
        autoApproved,
        afterMessage: chatMessages.length,
      } as const;
      run.state.set({ commandRequests: [...commandRequests, record] });
      if (autoApproved) return answer({ status: 'allowed' });
      // The command may take minutes once it is allowed.
      const { activityLabel } = run.state.get();
      permission.ask((given) => {
        run.state.set({ activityLabel });
        answer(given);
      });
      run.state.set({ pendingScriptPermission: request, activityLabel: 'Waiting for your permission…' });
    },
  };
}
