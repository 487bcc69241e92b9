/*
 * Warns about folders whose components share a name, and lets the user settle it folder by folder.
 * A deletion goes straight to the caller, while a rename first opens a modal form that asks for
 * the new name and sends it over the bridge. The folder being renamed is the one piece of state
 * that the list and the dialog share, so at most one dialog is open. After a successful rename the
 * dialog closes and the caller is told; after a failure it stays open with the error.
 */
import './shared-name.css';
import { useId, useState } from 'react';
import { isSafeComponentName, namesMatch } from '../../../common/components/component-names.ts';
import type { NameTwice } from '../../../common/components/components.ts';
import { renameComponent } from '../../bridge/components.ts';
import { Alert, Button, Label, Modal, TextInput } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';

interface SharedNameProps extends NameTwice {
  platformId: string;
  /**
   * Gets the folder, since the name would not say which of the components is meant.
   */
  onDelete: (folder: string) => void;
  onRenamed: () => void;
}

/** Several components have one name, and so have their stories: the canvas shows those of one. */
export function SharedName({ name, folders, platformId, onDelete, onRenamed }: SharedNameProps) {
  // The folder whose dialog is open, or null while none is.
  const [renamed, setRenamed] = useState<string | null>(null);
  return (
    <>
      <Alert
        variant="warning"
        inverted
        className="library-sidebar__failure"
        heading={`${folders.length === 2 ? 'Two' : folders.length} components are called ${name}`}
      >
        Only one of them is shown, and releases have neither. Rename one for everybody, or delete it on this computer.
        <ul className="shared-name__places">
          {folders.map((folder) => (
            <li key={folder}>
              <code className="shared-name__place">{folder}</code>
              {hasOwnFolder(name, folder) && (
                <Button
                  variant="secondary"
                  size="small"
                  inverted
                  aria-label={`Rename ${folder}`}
                  onClick={() => setRenamed(folder)}
                >
                  Rename
                </Button>
              )}
              <Button
                variant="secondary"
                size="small"
                inverted
                aria-label={`Delete ${folder}`}
                onClick={() => onDelete(folder)}
              >
                Delete
              </Button>
            </li>
          ))}
        </ul>
      </Alert>
      {renamed !== null && (
        <RenameDialog
          name={name}
          folder={renamed}
          platformId={platformId}
          onClose={() => setRenamed(null)}
          onRenamed={() => {
            // Unmounts the dialog, and what was typed in it, whatever the caller then does.
            setRenamed(null);
            onRenamed();
          }}
        />
      )}
    </>
  );
}

/** Others lie beside it otherwise, which would be renamed, too. */
const hasOwnFolder = (name: string, folder: string) => folder.slice(folder.lastIndexOf('/') + 1) === name;

interface RenameDialogProps extends Pick<SharedNameProps, 'name' | 'platformId' | 'onRenamed'> {
  folder: string;
  onClose: () => void;
}

/**
 * Starts out with the old name, so that a small correction needs little typing.
 */
function RenameDialog({ name, folder, platformId, onClose, onRenamed }: RenameDialogProps) {
  // The submit button stands in the modal's footer, outside of the form, and reaches it through
  // this id. The field and its hint derive theirs from it.
  const id = useId();
  const [typed, setTyped] = useState(name);
  const { error, isBusy, attempt, clearError } = useAttempt();
  // Blanks around the name count neither in the check nor in what is sent: " Card " is "Card".
  const next = typed.trim();
  const canRename = isSafeComponentName(next) && !namesMatch(next, name) && !isBusy;
  // Checks canRename again, as the form's submit handler calls this without a check of its own.
  // Unless attempt answers with something truthy, onRenamed isn't called and the typed name stays
  // for another try.
  const rename = async () => {
    if (canRename && (await attempt(() => renameComponent(folder, next, platformId)))) onRenamed();
  };
  // While a rename is under way the dialog can't be dismissed: Cancel is disabled and the modal's
  // own wish to close is ignored. Its outcome thus still has a place to appear.
  return (
    <Modal
      open
      size="small"
      title={`Rename ${folder}`}
      onOpenChange={() => !isBusy && onClose()}
      footer={
        <>
          <Button variant="secondary" size="small" disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" form={id} size="small" disabled={!canRename}>
            {isBusy ? 'Renaming…' : 'Rename'}
          </Button>
        </>
      }
    >
      <form
        id={id}
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load a page.
          event.preventDefault();
          void rename();
        }}
      >
        <Label htmlFor={`${id}-name`}>New name</Label>
        <TextInput
          id={`${id}-name`}
          autoFocus
          autoComplete="off"
          spellCheck={false}
          value={typed}
          readOnly={isBusy}
          invalid={error !== null}
          aria-describedby={`${id}-hint`}
          onFocus={(event) => event.target.select()}
          onChange={(event) => {
            // An error belongs to the name that was sent. Typing clears it, so the hint returns
            // and the field is no longer marked invalid.
            setTyped(event.target.value);
            clearError();
          }}
        />
        <p id={`${id}-hint`} className="shared-name__hint" role={error === null ? undefined : 'alert'}>
          {error ??
            'Its files, stories and spec are renamed, too, for the whole team. What imports it here by the old name still works, and its CSS classes stay as they are.'}
        </p>
      </form>
    </Modal>
  );
}
