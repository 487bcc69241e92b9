/*
 * Asks before a component is deleted, shows what goes with it, and carries the deletion out. The
 * dialog opens at once, while the importers and the listings of all platforms are still being
 * looked up. The listings give the component's folder, the companions in it and the specs that
 * others share, and from these come the listed paths and the warnings. Confirming deletes, drops
 * unsaved spec edits if a spec went, and hands all the names to the caller.
 */
import { COMPONENT_SPEC_ENDING } from '../../../common/components/component-spec.ts';
import { deleteComponent, listAllPlatformComponents } from '../../bridge/components.ts';
import { backgroundSync } from '../../cloud/background-sync.ts';
import { Alert, Button, Modal } from '../../kit/kit.ts';
import { useAnswer } from '../../store/answer.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { dropUnsaved } from '../spec-saving.ts';
import { followedSpec, sharedFolder, specPath } from './component-deletion-paths.ts';
import { componentImporters } from './component-importers.ts';

interface DeleteComponentDialogProps {
  name: string;
  platformId: string;
  /** Where several have the name: which one is meant. */
  place?: string | undefined;
  /** What the deletion removes, by the component's folder. */
  pathsIn: (folder: string) => string[];
  /**
   * Called for cancelling only. After a deletion the dialog calls just onDeleted, so the caller
   * has to close it there.
   */
  onClose: () => void;
  /** Gets the names of all that went. */
  onDeleted: (names: string[]) => void;
}

export function DeleteComponentDialog(props: DeleteComponentDialogProps) {
  const { name, platformId, place, pathsIn, onClose, onDeleted } = props;
  // While a deletion runs, both buttons are disabled and onOpenChange is ignored, so the dialog
  // stays to show an error.
  const { error, isBusy: isDeleting, attempt } = useAttempt();
  const importers = useAnswer(() => componentImporters(name), [], name);
  const isInCloud = useStore(backgroundSync, (now) => now.lastSummary !== null);
  const listings = useAnswer(async () => (await listAllPlatformComponents()).platforms, null, platformId, name);
  // Until the listings come, the component's name stands in for its folder and no companions are
  // known.
  const { folder, companions } = sharedFolder(listings?.[platformId], name);
  const names = [name, ...companions];
  // Until the answer comes, as if the spec were the component's own: too long a list is better than too short a one.
  const specs = names.map((one) =>
    listings ? followedSpec(listings, platformId, one) : { path: specPath(one), sharedWith: [] },
  );
  // The first entry is the component's own, since `names` begins with it. The default only serves
  // the type.
  const [{ sharedWith } = { sharedWith: [] }] = specs;
  // A spec goes only if there is one and nobody else follows it.
  const dropped = specs.flatMap(({ path, sharedWith }) => (path === null || sharedWith.length > 0 ? [] : path));
  // pathsIn names one spec, that of the component itself. Its line is replaced by all the specs
  // that go: two if a companion has its own, none if the only spec is shared.
  const removed = pathsIn(place ?? folder).flatMap((path) => (path === specPath(name) ? dropped : path));

  const remove = () =>
    attempt(async () => {
      // If this fails, the lines below don't run: unsaved edits are kept and the caller isn't told
      // of a deletion.
      const { removed: gone } = await deleteComponent(name, platformId, place);
      // A new component of this name would get what was once typed for the old one.
      if (gone.some((path) => path.endsWith(COMPONENT_SPEC_ENDING))) names.forEach(dropUnsaved);
      onDeleted(names);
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
            {isDeleting
              ? 'Deleting...'
              : companions.length > 0
                ? `Delete ${names.length} components`
                : 'Delete component'}
          </Button>
        </>
      }
    >
      {companions.length > 0 && (
        <Alert variant="warning" inverted className="library-deletion__error">
          {listOf(companions)} {companions.length === 1 ? 'lies' : 'lie'} in the same folder and will be deleted too.
        </Alert>
      )}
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
          Only this computer’s copy goes. Your team keeps {name}, and new releases have it, too. It comes back here when
          a teammate changes it, and whenever you switch copies or get the latest changes.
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

/**
 * Three names become “Card, Dialog, and LoginForm”; a single one stays as it is.
 */
const listOf = (names: string[]) => new Intl.ListFormat('en', { type: 'conjunction' }).format(names);
