/*
 * Turns parts of the token editor's state into a stack of messages: errors first, then contested
 * changes, layout notes, the build warning, fonts that nothing loads, and last the note on the
 * overlay mode. Nothing is kept here, so an alert goes as soon as the state behind it is empty.
 * The one action that the alerts here offer, for fonts, is handed back to the caller through
 * `onFonts`.
 */
import './notices.css';
import { SunMoon } from 'lucide-react';
import { Alert, Button, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import type { TokenEditor } from '../state/token-editor.ts';
import { UNDECIDED } from '../state/token-storage.ts';
import { ContestedChanges } from './contested-changes.tsx';

export function Notices({ editor, onFonts }: { editor: TokenEditor; onFonts: () => void }) {
  // An error that begins with UNDECIDED gets no alert here.
  const error = useStore(editor.state, (now) => now.error);
  // Held back while the error contains the same text, so that one message doesn't stand there
  // twice.
  const unreadable = useStore(editor.state, (now) => now.unreadable);
  const isOverlayMode = useStore(editor.state, (now) => now.isOverlayMode);
  const notes = useStore(editor.state, (now) => now.layout.notes);
  const buildWarning = useStore(editor.state, (now) => now.buildWarning);
  const unloadedFonts = useStore(editor.state, (now) => now.unloadedFonts);
  return (
    <>
      {error && !error.startsWith(UNDECIDED) && (
        <div className="token-notices__message">
          <Alert variant="error">{error}</Alert>
        </div>
      )}
      {unreadable && !error?.includes(unreadable) && (
        <div className="token-notices__message">
          <Alert variant="error">{unreadable}</Alert>
        </div>
      )}
      <ContestedChanges editor={editor} />
      {notes.length > 0 && (
        <div className="token-notices__message">
          <Alert variant="warning">{notes.join('\n')}</Alert>
        </div>
      )}
      {buildWarning && (
        <div className="token-notices__message">
          <Alert variant="warning">{buildWarning}</Alert>
        </div>
      )}
      {unloadedFonts.length > 0 && (
        <div className="token-notices__message">
          <Alert
            variant="warning"
            action={
              <Button variant="secondary" size="small" onClick={onFonts}>
                Fonts
              </Button>
            }
          >
            {`Nothing loads ${inWords(unloadedFonts)}: whoever hasn’t installed ${unloadedFonts.length > 1 ? 'them' : 'it'} sees another font.`}
          </Alert>
        </div>
      )}
      {isOverlayMode && <ModeNote editor={editor} />}
    </>
  );
}

/**
 * Two names A and B become “A” and “B”; three are joined by commas with a last “and”. The wording
 * is English whatever the user's locale, as is the sentence around it.
 */
const inWords = (names: readonly string[]) => new Intl.ListFormat('en').format(names.map((name) => `“${name}”`));

function ModeNote({ editor }: { editor: TokenEditor }) {
  // Chooses the sentence: a layer that varies is described by the active mode against the default
  // one, any other by the default mode alone, whose values are the ones shown.
  const varies = useStore(editor.state, (now) => now.activeLayerVariesByMode);
  const layer = useStore(editor.state, (now) => now.activeLayer);
  const mode = useStore(editor.state, (now) => now.activeMode);
  const defaultMode = useStore(editor.state, (now) => now.defaultMode);
  return (
    <p className="token-notices__mode" role="status">
      <Icon icon={SunMoon} size="small" tone="info" />
      {varies
        ? `Editing the “${mode}” overlay — only the tokens marked Overridden differ from “${defaultMode}”; everything else is inherited.`
        : `The ${layer} layer does not vary by mode. Values shown are “${defaultMode}” and are read-only here.`}
    </p>
  );
}
