import './library-offer-dialog.css';
import { useId, useState } from 'react';
import type { FoundLibrary } from '../../../common/platforms/found-library.ts';
import { findLibrary } from '../../bridge/platforms.ts';
import { Alert, Button, Label, Modal, TextInput } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { libraryOffer, takeOfferedLibrary } from '../../workspace/library-offer.ts';

/** Asks whether the project's own library is the one to work on. */
export function LibraryOfferDialog() {
  const library = useStore(libraryOffer, (now) => now.library);
  return library && <OfferedLibrary key={library.platformId} found={library} />;
}

const NAMED = 6;

function OfferedLibrary({ found }: { found: FoundLibrary }) {
  const [library, setLibrary] = useState<FoundLibrary>(found);
  const [folder, setFolder] = useState(found.componentsFolder);
  const { error, isBusy, attempt } = useAttempt();
  const id = useId();
  const { components, lines, platformId } = library;
  const isLookedAt = folder.trim() === library.componentsFolder;
  const close = () => libraryOffer.set({ library: null });
  const look = () =>
    attempt(async () => {
      const other = await findLibrary(platformId, folder.trim());
      if (!other) throw new Error(`There are no React components in “${folder.trim()}”.`);
      setLibrary(other);
      setFolder(other.componentsFolder);
    });
  const setUpNew = () =>
    attempt(async () => {
      await libraryOffer.get().setUpNew();
      close();
    });
  const names = components.slice(0, NAMED).join(', ');
  const others = components.length - NAMED;
  return (
    <Modal
      open
      title="Use the library in this folder"
      onOpenChange={() => !isBusy && close()}
      footer={
        <>
          <Button variant="tertiary" size="small" disabled={isBusy} onClick={setUpNew}>
            Set up an empty library instead
          </Button>
          {isLookedAt ? (
            <Button size="small" disabled={isBusy} onClick={() => attempt(() => takeOfferedLibrary(library))}>
              Use this library
            </Button>
          ) : (
            <Button size="small" disabled={isBusy || folder.trim() === ''} onClick={look}>
              Look there
            </Button>
          )}
        </>
      }
    >
      <p className="library-offer__text">
        <strong>{components.length === 1 ? '1 component' : `${components.length} components`}</strong> found: {names}
        {others > 0 && ` and ${others} more`}.
      </p>
      <Label htmlFor={id}>Folder of the components</Label>
      <TextInput
        id={id}
        size="small"
        spellCheck={false}
        autoComplete="off"
        value={folder}
        onChange={(event) => setFolder(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && !isLookedAt && folder.trim() !== '') void look();
        }}
      />
      <p className="library-offer__hint">
        These lines go into <code>platforms/{platformId}/platform.yml</code>. The library itself stays as it is.
      </p>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to be able to scroll it */}
      <pre className="library-offer__lines" tabIndex={0}>
        {lines.join('\n')}
      </pre>
      {error && (
        <Alert variant="error" inverted className="library-offer__failure">
          {error}
        </Alert>
      )}
    </Modal>
  );
}
