/*
 * Offers a button that explains how to give tokens a dark mode, with lines to copy into the
 * settings. `linesFor` decides from the layout both whether there is anything to offer and what
 * the lines say. The dialog's sentence and the lines both depend on `hasSettings`, so they have to
 * change together.
 */
import './mode-hint.css';
import { SunMoon } from 'lucide-react';
import { useState } from 'react';
import type { TokenLayoutSummary } from '../../../common/tokens/token-files.ts';
import { Button, Icon, ModalDialog } from '../../kit/kit.ts';

/** For tokens with one value each: what gives them another one for dark mode. */
export function ModeHint({ layout }: { layout: TokenLayoutSummary }) {
  const [isOpen, setIsOpen] = useState(false);
  const [isCopied, setIsCopied] = useState(false);
  const lines = linesFor(layout);
  // Stands below the state hooks, as React needs them to run in the same order on each render.
  if (lines === null) return null;
  const open = () => {
    // Otherwise the button would still say “Copied” from the last time the dialog was open.
    setIsCopied(false);
    setIsOpen(true);
  };
  return (
    <>
      <Button variant="ghost" size="small" leadingIcon={<Icon icon={SunMoon} size="small" />} onClick={open}>
        Dark mode…
      </Button>
      {isOpen && (
        <ModalDialog
          title="A dark mode for these tokens"
          width={480}
          onClose={() => setIsOpen(false)}
          footer={
            <>
              <Button variant="tertiary" size="small" onClick={() => setIsOpen(false)}>
                Close
              </Button>
              <Button size="small" onClick={() => navigator.clipboard.writeText(lines).then(() => setIsCopied(true))}>
                {isCopied ? 'Copied' : 'Copy the lines'}
              </Button>
            </>
          }
        >
          {layout.hasSettings
            ? 'Add these lines to corvalen.yml in the project’s folder, right below the line “tokens:”.'
            : 'Add these lines to the end of corvalen.yml in the project’s folder, or to a new file of that name.'}
          <pre className="mode-hint__lines">{lines}</pre>
          Once they are saved, you choose here which mode you see and edit. Components follow by themselves.
        </ModalDialog>
      )}
    </>
  );
}

/** Null where nothing can vary, or where modes are asked for already, and a note says what is wrong with them. */
function linesFor({ layers, hasSettings, notes }: TokenLayoutSummary): string | null {
  // Shared layers are passed over. If no others are left, there is no hint.
  const own = layers.filter(({ shared }) => !shared).map(({ id }) => id);
  if (own.length === 0 || notes.some((note) => note.includes('tokens.modes'))) return null;
  // With settings, `tokens:` is left out because the lines go below the one that is there, and
  // their indent places them under it. Without settings and with `brand` as the first own layer,
  // the result is `tokens:`, `modes:`, the contexts and `layers: ["brand"]`. `JSON.stringify` adds
  // the quotes, so an id with special characters is still valid YAML.
  return [
    ...(hasSettings ? [] : ['tokens:']),
    '  modes:',
    '    contexts: [light, dark]',
    // The usual one needs no mention.
    ...(own.includes('semantic') ? [] : [`    layers: [${JSON.stringify(own[0])}]`]),
  ].join('\n');
}
