/*
 * Lets the page switch, create and delete brands, and supplies the dialogs for it. Switching and
 * creating ask first if there are unsaved edits; deletion asks in any case. Creation and deletion
 * are then handed to `requestWork`, while a switch runs directly. The editor's calls run inside
 * `whileBusy`, which drives `isBusy`, and the callbacks to the page follow once a switch or
 * creation is through.
 */
import { type ReactNode, useState } from 'react';
import { requestWork } from '../../branches/work-gate.ts';
import { useStore } from '../../store/store.ts';
import { DeleteBrandDialog } from '../dialogs/delete-brand-dialog.tsx';
import { type BrandCreationMode, NewBrandDialog } from '../dialogs/new-brand-dialog.tsx';
import { useQuestion } from '../dialogs/use-question.tsx';
import type { TokenEditor } from '../state/token-editor.ts';

interface Surroundings {
  editor: TokenEditor;
  /** Another brand is shown. */
  onSwitched: () => void;
  /** A new brand is there to be themed. */
  onGenerate: () => void;
}

interface Brands {
  /** A brand is being switched to, created or deleted. */
  isBusy: boolean;
  switchTo: (brand: string) => void;
  askForNew: () => void;
  askForDeletion: () => void;
  /**
   * The caller has to draw these; they include the question that switching, creating and deleting
   * may wait for.
   */
  dialogs: ReactNode;
}

export function useBrands({ editor, onSwitched, onGenerate }: Surroundings): Brands {
  const activeBrand = useStore(editor.state, (now) => now.activeBrand);
  const brands = useStore(editor.state, (now) => now.brands);
  const [isBusy, setIsBusy] = useState(false);
  // Null while the dialog is closed, otherwise what its form holds.
  const [newBrand, setNewBrand] = useState<{ name: string; source: string } | null>(null);
  // Kept apart from the form's content, so the last choice is still there when the dialog opens
  // again.
  const [creationMode, setCreationMode] = useState<BrandCreationMode>('copy');
  const [isDeleting, setIsDeleting] = useState(false);
  const { ask, dialog } = useQuestion();

  const whileBusy = async (work: () => Promise<void>) => {
    setIsBusy(true);
    await work();
    setIsBusy(false);
  };
  // True at once when nothing is unsaved, otherwise the user's answer. The state is read at the
  // moment of asking, not taken from the last drawing.
  const mayDiscard = async (sentence: string) =>
    !editor.state.get().isDirty ||
    ask({ title: 'Discard unsaved changes?', sentence, confirm: 'Discard and continue' });

  const switchTo = async (brand: string) => {
    // Checked before the question, so choosing the brand already shown neither asks nor discards.
    if (brand === activeBrand) return;
    if (!(await mayDiscard('You have unsaved edits. Switching brands will discard them. Continue?'))) return;
    await whileBusy(() => editor.switchBrand(brand));
    onSwitched();
  };

  const create = async ({ name, source }: { name: string; source: string }) => {
    const sentence = 'You have unsaved edits. Creating a brand switches to it and will discard them. Continue?';
    if (!(await mayDiscard(sentence))) return;
    // Closed only after consent: whoever refuses to discard finds the form as it was.
    setNewBrand(null);
    requestWork({ kind: 'new', name: `${name} brand` }, async () => {
      // Carries the outcome out of `whileBusy`. If the brand wasn't created, there is no switch
      // and neither callback runs.
      let isCreated = false;
      await whileBusy(async () => {
        isCreated = await editor.createBrand(name, source);
        if (isCreated) await editor.switchBrand(name);
      });
      if (!isCreated) return;
      onSwitched();
      // Comes after the switch, so generating starts with the new brand active. `creationMode` is
      // the choice as it stood when Create was pressed.
      if (creationMode === 'generate') onGenerate();
    });
  };

  const remove = async (name: string) => {
    // The choice of brand closes before the confirmation opens, so cancelling leads back to the
    // page.
    setIsDeleting(false);
    const sentence = `Delete brand "${name}" and all its token files? This cannot be undone.`;
    if (!(await ask({ title: 'Delete this brand?', sentence, confirm: 'Delete brand' }))) return;
    requestWork({ prompt: `remove ${name} brand` }, () => void whileBusy(() => editor.deleteBrand(name)));
  };

  const dialogs = (
    <>
      {newBrand && (
        <NewBrandDialog
          {...newBrand}
          mode={creationMode}
          brands={brands}
          onNameChange={(name) => setNewBrand({ ...newBrand, name })}
          onSourceChange={(source) => setNewBrand({ ...newBrand, source })}
          onModeChange={setCreationMode}
          onCreate={() => void create(newBrand)}
          onClose={() => setNewBrand(null)}
        />
      )}
      {isDeleting && (
        <DeleteBrandDialog
          activeBrand={activeBrand}
          brands={brands}
          onChoose={(name) => void remove(name)}
          onClose={() => setIsDeleting(false)}
        />
      )}
      {dialog}
    </>
  );
  return {
    isBusy,
    switchTo: (brand) => void switchTo(brand),
    // Each opening starts with an empty name and the active brand as the source.
    askForNew: () => setNewBrand({ name: '', source: activeBrand }),
    askForDeletion: () => setIsDeleting(true),
    dialogs,
  };
}
