import { createStore } from '../../store/store.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import type { IntakeAnswers, IntakeMode } from '../intake-prompt.ts';
import type { QuestionnaireRequest } from '../tools/questions.ts';
import { createKeptWords, type IntakeWords } from './kept-words.ts';
import {
  askFollowUpQuestion,
  type ComponentSuggestion,
  generateIntakeQuestionnaire,
  suggestMissingComponents,
} from './model-questions.ts';

export type ArtifactKind = Artifact['artifactKind'];

/** The artifact whose change the intake begins with. */
export interface IntakeStart {
  mode: 'change';
  component: string;
  kind: ArtifactKind;
}

export interface IntakeState extends IntakeWords {
  step: 'mode' | 'component' | 'focus' | 'questions' | 'why';
  /** The name of what the work is about. */
  subject: string;
  kind: ArtifactKind;
  /** Null until they were asked for. */
  suggestions: ComponentSuggestion[] | null;
  isSuggesting: boolean;
  questionnaire: QuestionnaireRequest | null;
  answers: IntakeAnswers['answers'];
  /** The model is being asked what has to be known. */
  isThinking: boolean;
  /** The Figma node that shows how it has to look. */
  figmaSelection: string | null;
}

const BEGINNING: IntakeState = {
  step: 'mode',
  mode: null,
  subject: '',
  kind: 'component',
  name: '',
  description: '',
  suggestions: null,
  isSuggesting: false,
  focus: null,
  detail: '',
  questionnaire: null,
  answers: null,
  isThinking: false,
  why: '',
  figmaSelection: null,
};

const MODEL = { askFollowUpQuestion, generateIntakeQuestionnaire, suggestMissingComponents };

const NEW = '';
/** What the words are about that are kept. */
const aboutOf = ({ mode, kind, subject }: IntakeState) => (mode === 'change' ? `${kind} ${subject}` : NEW);

/** What the intake has to know of the library. */
export interface KnownLibrary {
  components: readonly string[];
  /** What the system is for. */
  purpose: string | undefined;
}

export type Intake = ReturnType<typeof createIntake>;

/** The way from "I want something" to one well-formed request. One question to the model at a time, the newest one. */
export function createIntake(model = MODEL) {
  const state = createStore(BEGINNING);
  const kept = createKeptWords();
  let asking: AbortController | null = null;
  state.subscribe(() => kept.keep(aboutOf(state.get()), state.get()));

  function cancel(): void {
    asking?.abort();
    asking = null;
    state.set({ isThinking: false, isSuggesting: false });
  }

  /** Answers undefined once somebody has asked something else, or has gone on. */
  async function ask<Answer>(question: (signal: AbortSignal) => Promise<Answer>): Promise<Answer | undefined> {
    cancel();
    const own = new AbortController();
    asking = own;
    const answer = await question(own.signal);
    return own.signal.aborted ? undefined : answer;
  }

  async function suggest({ components, purpose }: KnownLibrary): Promise<void> {
    const answer = ask((signal) => model.suggestMissingComponents(components, signal, purpose));
    state.set({ isSuggesting: true });
    const suggestions = await answer;
    if (suggestions) state.set({ suggestions, isSuggesting: false });
  }

  async function think(question: (signal: AbortSignal) => Promise<QuestionnaireRequest | null>): Promise<void> {
    const answer = ask(question);
    state.set({ step: 'questions', questionnaire: null, answers: null, isThinking: true });
    const questionnaire = await answer;
    if (questionnaire === undefined) return;
    state.set({ questionnaire, isThinking: false, ...(questionnaire === null && { step: 'why' }) });
  }

  function describe(mode: 'new' | 'recipe', subject: string, detail: string, existing: readonly string[]) {
    state.set({ subject, kind: 'component' });
    return think((signal) => model.generateIntakeQuestionnaire(mode, subject, { existing, detail }, signal));
  }

  const changeOf = (subject: string, kind: ArtifactKind): Partial<IntakeState> => {
    return { subject, kind, step: 'focus', ...kept.of(`${kind} ${subject}`) };
  };

  return {
    state,
    cancel,

    /** With an artifact the intake is about changing that; without one it asks what to work on. */
    open(start: IntakeStart | null): void {
      cancel();
      const { suggestions } = state.get();
      if (start) state.set({ ...BEGINNING, suggestions, mode: start.mode, ...changeOf(start.component, start.kind) });
      else state.set({ ...BEGINNING, suggestions, ...kept.of(NEW), mode: null });
    },

    /** Goes on with something new that was left half described. */
    resume(): void {
      const { mode } = kept.of(NEW);
      if (mode) state.set({ mode, step: 'component' });
    },

    /** What was typed is on its way. */
    sent: () => kept.drop(aboutOf(state.get())),

    chooseMode(mode: IntakeMode, library: KnownLibrary): void {
      state.set({ mode, kind: 'component', figmaSelection: null, step: 'component' });
      if (mode === 'new' && state.get().suggestions === null) void suggest(library);
    },

    takeSuggestion(name: string, existing: readonly string[]): Promise<void> {
      state.set({ description: '' });
      return describe('new', name, '', existing);
    },

    /** The design says what the questions would have asked. */
    takeFigmaSelection(node: string): void {
      cancel();
      const { mode, name } = state.get();
      const subject = (mode === 'recipe' && name.trim()) || node;
      state.set({ subject, figmaSelection: node, questionnaire: null, answers: null, step: 'why' });
    },

    /** Something new, by the name that was typed. */
    takeName(existing: readonly string[]): Promise<void> {
      const { mode, name, description } = state.get();
      return describe(mode === 'recipe' ? 'recipe' : 'new', name.trim(), description, existing);
    },

    /** What is there already, to be changed. */
    takeArtifact(subject: string, kind: ArtifactKind): void {
      state.set(changeOf(subject, kind));
    },

    /** `readSpec` answers null for what can't be read. */
    takeFocus(readSpec: (name: string, kind: ArtifactKind) => Promise<string | null | undefined>): Promise<void> {
      const { subject, kind, focus, detail } = state.get();
      return think(async (signal) => {
        const spec = await readSpec(subject, kind).catch(() => null);
        if (signal.aborted) return null;
        const field = await model.askFollowUpQuestion(subject, focus ?? '', detail, spec || null, signal);
        return field && { title: `About the ${subject}`, sections: [{ fields: [field] }] };
      });
    },

    /** Without answers the questions were skipped. */
    takeAnswers(answers: IntakeState['answers']): void {
      state.set({ answers, step: 'why' });
    },

    back(): void {
      cancel();
      const { step, mode, figmaSelection, questionnaire } = state.get();
      const before = mode === 'change' ? 'focus' : 'component';
      switch (step) {
        case 'why':
          if (mode !== 'change' && figmaSelection) state.set({ figmaSelection: null, step: 'component' });
          else state.set({ step: questionnaire ? 'questions' : before });
          break;
        case 'questions':
          state.set({ questionnaire: null, answers: null, step: before });
          break;
        case 'focus':
          state.set({ focus: null, step: 'component' });
          break;
        default:
          state.set({ mode: null, step: 'mode' });
      }
    },
  };
}
