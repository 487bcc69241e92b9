import { COMPONENT_SPEC_ENDING } from '../../../common/components/component-spec.ts';
import { deleteComponent, listAllPlatformComponents } from '../../bridge/components.ts';
import { backgroundSync } from '../../cloud/background-sync.ts';
import { Alert, Button, Modal } from '../../kit/kit.ts';
import { useAnswer } from '../../store/answer.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { dropUnsaved } from '../spec-saving.ts';
import { type FollowedSpec, followedSpec, specPath } from './component-deletion-paths.ts';
import { componentImporters } from './component-importers.ts';

interface DeleteComponentDialogProps {
  name: string;
  platformId: string;
  /** What the deletion removes. */
  paths: string[];
  onClose: () => void;
  onDeleted: (name: string) => void;
}

export function DeleteComponentDialog({ name, platformId, paths, onClose, onDeleted }: DeleteComponentDialogProps) {
  const { error, isBusy: isDeleting, attempt } = useAttempt();
  const importers = useAnswer(() => componentImporters(name), [], name);
  const isInCloud = useStore(backgroundSync, (now) => now.lastSummary !== null);
  const { path: spec, sharedWith } = useFollowedSpec(platformId, name);
  const removed = paths.flatMap((path) => (path !== specPath(name) ? path : sharedWith.length > 0 ? [] : (spec ?? [])));

  const remove = () =>
    attempt(async () => {
      const { removed: gone } = await deleteComponent(name, platformId);
      // A new component of this name would get what was once typed for the old one.
      if (gone.some((path) => path.endsWith(COMPONENT_SPEC_ENDING))) dropUnsaved(name);
      onDeleted(name);
    });
  return (
    <Modal
      open
      size="small"
      className="library-deletion"
      title={`Delete ${name}?`}
      onOpenChange={() => !isDeleting && onClose()}
      footer={
        <>
          <Button variant="secondary" size="small" disabled={isDeleting} onClick={onClose}>
            Cancel
          </Button>
          <Button variant="danger" size="small" disabled={isDeleting} onClick={remove}>
            {isDeleting ? 'Deleting...' : 'Delete component'}
          </Button>
        </>
      }
    >
      <p className="library-deletion__text">This will permanently remove:</p>
      <ul className="library-deletion__paths">
        {removed.map((path) => (
          <li key={path}>
            <code>{path}</code>
          </li>
        ))}
      </ul>
      {isInCloud && (
        <p className="library-deletion__text">
          Only this computer’s copy goes. Your team keeps {name}, and it comes back here when somebody changes it.
        </p>
      )}
      {importers.length > 0 && (
        <Alert variant="warning" inverted className="library-deletion__error">
          {listOf(importers)} {importers.length === 1 ? 'imports' : 'import'} {name} and will no longer work.
        </Alert>
      )}
      {sharedWith.length > 0 && (
        <p className="library-deletion__text">The spec stays: the component shares it with {listOf(sharedWith)}.</p>
      )}
      {error && (
        <Alert variant="error" inverted className="library-deletion__error">
          {error}
        </Alert>
      )}
    </Modal>
  );
}
DeleteComponentDialog.displayName = 'DeleteComponentDialog';

const listOf = (names: string[]) => new Intl.ListFormat('en', { type: 'conjunction' }).format(names);

/** Until the answer comes, as if it were the component's own: the dialog then lists too much rather than too little. */
function useFollowedSpec(platformId: string, name: string): FollowedSpec {
  const ask = async () => followedSpec((await listAllPlatformComponents()).platforms, platformId, name);
  return useAnswer(ask, { path: specPath(name), sharedWith: [] }, platformId, name);
}
