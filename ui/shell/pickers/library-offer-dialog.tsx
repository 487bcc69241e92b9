/*
 * Shows the library found in a project and lets the user adopt it, look in another folder or set
 * up an empty one instead. The dialog stands as long as the `libraryOffer` store holds a library,
 * and closing it sets that to null. Inside, a successful look replaces the library on show, and
 * the one on show is what gets adopted. Looking, adopting and setting up share one `useAttempt`,
 * and so one busy flag and one error message.
 */
import './library-offer-dialog.css';
import { useId, useState } from 'react';
import type { FoundLibrary } from '../../../common/platforms/found-library.ts';
import { counted } from '../../../common/text/counted.ts';
import { findLibrary } from '../../bridge/platforms.ts';
import { Alert, Button, Label, Modal, Radio, RadioGroup, TextInput } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { libraryOffer, takeOfferedLibrary } from '../../workspace/library-offer.ts';

/** Asks whether the project's own library is the one to work on. */
export function LibraryOfferDialog() {
  const library = useStore(libraryOffer, (now) => now.library);
  // The key gives an offer for another platform a new component, so that no folder, library or
  // error is left over from the one before.
  return library && <OfferedLibrary key={library.platformId} found={library} />;
}

const NAMED = 6;

function OfferedLibrary({ found }: { found: FoundLibrary }) {
  const [library, setLibrary] = useState<FoundLibrary>(found);
  const [folder, setFolder] = useState(found.componentsFolder);
  const { error, isBusy, attempt } = useAttempt();
  const id = useId();
  const { components, lines, platformId } = library;
  // Built from the first find and not from the library on show, so the choices stay the same after
  // a look elsewhere. `found` lists its components by name while `others` carry a number, hence
  // the length: ['Button', 'Card'] counts as 2 beside a 12.
  const choices = [{ ...found, components: found.components.length }, ...found.others];
  // Decides which main button is drawn. Typing 'ui' over 'src' turns “Use this library” into “Look
  // there”, so what is adopted is what the dialog has shown. Spaces around the folder don't count.
  const isLookedAt = folder.trim() === library.componentsFolder;
  const close = () => libraryOffer.set({ library: null });
  // Without arguments it searches the typed folder for the platform on show. A radio passes its
  // own folder and platform, because a choice can belong to another platform. The parameter `id`
  // hides the text field's `id` in here.
  const look = (wanted = folder.trim(), id = platformId) =>
    attempt(async () => {
      const { library: other } = await findLibrary(id, wanted);
      // Thrown inside `attempt` so that it ends up in `error`. The library on show and the typed
      // folder stay as they were.
      if (!other) throw new Error(`No components were found in “${wanted}”.`);
      setLibrary(other);
      // The field takes the folder as the answer spells it, which brings it back in line with the
      // library on show.
      setFolder(other.componentsFolder);
    });
  const setUpNew = useStore(libraryOffer, (now) => now.setUpNew);
  const setUp = () =>
    attempt(async () => {
      // A rejection skips `close`, so the dialog stays open to show the error.
      await setUpNew?.();
      close();
    });
  const names = components.slice(0, NAMED).join(', ');
  // Zero or less when six names or fewer were found, and the text then leaves the rest out. Eight
  // components give six names “and 2 more”.
  const others = components.length - NAMED;
  return (
    <Modal
      open
      title="Use the library in this folder"
      onOpenChange={() => !isBusy && close()}
      footer={
        <>
          {setUpNew && (
            <Button variant="tertiary" size="small" disabled={isBusy} onClick={setUp}>
              Set up an empty library instead
            </Button>
          )}
          {isLookedAt ? (
            <Button size="small" disabled={isBusy} onClick={() => attempt(() => takeOfferedLibrary(library))}>
              Use this library
            </Button>
          ) : (
            <Button size="small" disabled={isBusy || folder.trim() === ''} onClick={() => look()}>
              Look there
            </Button>
          )}
        </>
      }
    >
      <p className="library-offer__text">
        <strong>{counted(components.length, 'component')}</strong> found: {names}
        {others > 0 && ` and ${others} more`}.
      </p>
      {library.isOneOfMany && (
        <Alert inverted className="library-offer__note">
          Each component here is a package of its own, and their folders aren’t named after them, so Corvalen can only
          work on one package at a time. Canvas, saving, checks and specs leave the others out; your own Storybook and
          the tokens work for all of them.
        </Alert>
      )}
      {choices.length > 1 && (
        <RadioGroup
          className="library-offer__choices"
          legend="Found in this project"
          size="small"
          disabled={isBusy}
          value={library.componentsFolder}
          onValueChange={(wanted) => look(wanted, choices.find((one) => one.componentsFolder === wanted)?.platformId)}
        >
          {choices.map((one) => (
            <Radio key={one.componentsFolder} value={one.componentsFolder}>
              {one.componentsFolder}{' '}
              <span className="library-offer__count">{counted(one.components, 'component')}</span>
            </Radio>
          ))}
        </RadioGroup>
      )}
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
      {lines.length > 0 && (
        <>
          <p className="library-offer__hint">
            These lines go into <code>platforms/{platformId}/platform.yml</code>. The library itself stays as it is.
          </p>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to be able to scroll it */}
          <pre className="library-offer__lines" tabIndex={0}>
            {lines.join('\n')}
          </pre>
        </>
      )}
      {error && (
        <Alert variant="error" inverted className="library-offer__failure">
          {error}
        </Alert>
      )}
    </Modal>
  );
}
