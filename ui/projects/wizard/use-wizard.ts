/*
 * Holds the state of the project wizard and hands its page one object to draw from and act on.
 * Edits pass through `change` into the draft, from which the steps and the permission to go on are
 * worked out anew at each render. Two smaller hooks add the import of a DESIGN.md and the creation
 * itself. Both take turns, so that a slow answer can't overwrite something newer.
 */
import { useEffect, useState } from 'react';
import { isAiSetUp } from '../../../common/account/settings.ts';
import { getSettings, saveSettings } from '../../bridge/settings.ts';
import { DESIGN_MD_MAX_CHARS, hasDesignMdContent, parseDesignMd } from '../../inspiration/design-md.ts';
import { useImageAttachments } from '../../inspiration/use-image-attachments.ts';
import { useAttempt } from '../../store/attempt.ts';
import { createTurns } from '../../store/store.ts';
import type { CreateProject } from './new-project.ts';
import {
  canLeave,
  NEW_DRAFT,
  scaffoldOptionsOf,
  stepsOf,
  type WizardDraft,
  type WizardStep,
  withBrief,
  withTokenStart,
} from './wizard-draft.ts';

export type Wizard = ReturnType<typeof useWizard>;

export function useWizard(onCreate: CreateProject) {
  const [draft, setDraft] = useState(NEW_DRAFT);
  const [index, setIndex] = useState(0);
  const attachments = useImageAttachments();
  const { images } = attachments;

  const steps = stepsOf(draft);
  // The list can shrink while the index stays. With the components step gone, index 5 of six steps
  // becomes 4 of five, which is still the review.
  const step = steps[Math.min(index, steps.length - 1)] as WizardStep;
  const canContinue = canLeave(step, draft, images.length);

  // Goes through the updater form, so that two changes in a row, as in `match` and then `load`,
  // build on each other instead of on the draft of the last render.
  const change: Change = (rule, value) => setDraft((now) => rule(now, value));

  return {
    draft,
    change,
    attachments,
    steps,
    step,
    canContinue,
    goOn: () => {
      // Counts from the step shown, not from `index`, which may lie beyond the end of a shortened
      // list.
      if (canContinue) setIndex(Math.min(steps.indexOf(step) + 1, steps.length - 1));
    },
    goBack: () => setIndex(Math.max(steps.indexOf(step) - 1, 0)),
    edit: (named: WizardStep) => {
      // A step that the draft doesn't have at present is ignored; `indexOf` would give -1 for it.
      if (steps.includes(named)) setIndex(steps.indexOf(named));
    },
    designMd: useDesignMdImport(change),
    ...useCreation(draft, images, onCreate),
  };
}

/** Applies one of the draft's rules to it as it is by then. */
type Change = <Value>(rule: (draft: WizardDraft, value: Value) => WizardDraft, value: Value) => void;

/** Takes over a DESIGN.md that tells something; an earlier one stays when the new one doesn't. */
function useDesignMdImport(change: Change) {
  const [error, setError] = useState<string | null>(null);
  // Passed as an initializer, so one counter lasts as long as the component does.
  const [turn] = useState(createTurns);
  const load = async (file: File) => {
    const isNewest = turn();
    setError(null);
    const text = await file.text().catch(() => '');
    // Reading takes time. A file chosen later, or a removal, has taken a newer turn by then, and
    // this one must change neither the draft nor the error.
    if (!isNewest()) return;
    if (text.length > DESIGN_MD_MAX_CHARS) setError(`${file.name} is too large to be a DESIGN.md.`);
    else if (!hasDesignMdContent(parseDesignMd(text))) {
      setError(`${file.name} has no design tokens or ## sections — is it a DESIGN.md?`);
    } else change(withBrief, { designMd: { fileName: file.name, text } });
  };
  return {
    error,
    load,
    /** For a file that was dropped, wherever the tokens were to start. */
    match: (file: File) => {
      change(withTokenStart, 'match');
      return load(file);
    },
    remove: () => {
      // Takes a turn without using it, which drops a file that is still being read.
      turn();
      change(withBrief, { designMd: undefined });
    },
  };
}

function useCreation(draft: WizardDraft, images: Parameters<typeof scaffoldOptionsOf>[1], onCreate: CreateProject) {
  const [useSystemNode, setUseSystemNode] = useState(false);
  const [hasAi, setHasAi] = useState(true);
  const { error, isBusy: isCreating, attempt } = useAttempt();
  const [turn] = useState(createTurns);
  const [directory, setDirectory] = useState<string | null>(null);

  useEffect(() => {
    const isNewest = turn();
    getSettings().then(
      (stored) => {
        setHasAi(isAiSetUp(stored));
        // Only this choice depends on the turn: if the user chose before the settings arrived, the
        // stored value must not undo that. If they can't be read, the initial values stay.
        if (isNewest()) setUseSystemNode(stored.useSystemNode);
      },
      () => {},
    );
  }, [turn]);

  const create = () =>
    attempt(async () => {
      // Forgets the folder of the attempt before, or a new error could be shown with an old
      // folder.
      setDirectory(null);
      // The choice is handed on too, so the project doesn't wait for it.
      await saveSettings({ useSystemNode }).catch(() => {});
      const scaffoldOptions = scaffoldOptionsOf(draft, images);
      await onCreate({ projectName: draft.name.trim(), scaffoldOptions, useSystemNode }, setDirectory);
    });
  return {
    hasAi,
    useSystemNode,
    chooseSystemNode: (chosen: boolean) => {
      turn();
      setUseSystemNode(chosen);
    },
    isCreating,
    create,
    createError: error,
    /** The folder that the error is about, unless it names that itself. */
    refusedDirectory: directory && !error?.includes(directory) ? directory : null,
  };
}
