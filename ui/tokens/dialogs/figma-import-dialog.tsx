/*
 * Lets the user fetch the variables of a Figma file, look them over and hand them on for import.
 * The status from `source` decides which ways in are offered: a button for the open file while the
 * plugin is connected, and an address field when it is not or when `mcp` is connected. Both run
 * through `fetchVariables`, which asks for the status again, fetches, and then fills `variables`
 * or throws a sentence for the error alert. The footer with the import button appears once
 * `variables` is set, and the caller gets the map through `onImport`.
 */
import './figma-import-dialog.css';
import { type FormEvent, useEffect, useState } from 'react';
import type { FigmaVariableMap } from '../../../common/extensions/figma.ts';
import { Alert, Badge, Button, ModalDialog, Spinner, TextInput } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { openSettings } from '../../workspace/page.ts';
import { countFigmaVariableKinds, FIGMA_URL_PATTERN, isHexColor } from './figma-variables.ts';

export interface FigmaStatus {
  /** One of the two ways into Figma is open. */
  connected: boolean;
  /** A plugin with a `pendingRequest` waits for the user's permission. */
  plugin: { connected: boolean; fileName: string | null; pendingRequest?: object | null };
  mcp: { connected: boolean };
}

/**
 * The dialog's effect depends on the identity of this object, so pass the same one across renders.
 * A new one makes it ask for the status again.
 */
export interface FigmaSource {
  figmaAuthStatus: () => Promise<FigmaStatus>;
  /** Without an address: those of the file that is open in Figma. */
  extractFigmaVariables: (url?: string) => Promise<FigmaVariableMap | null>;
}

interface FigmaImportDialogProps {
  source: FigmaSource;
  onImport: (variables: FigmaVariableMap) => void;
  onClose: () => void;
}

const NOT_CONNECTED =
  'Figma is not connected. Run the Corvalen plugin in your Figma file, or connect a Figma account in Settings.';
/**
 * Stands in two places: as a warning before a fetch, and as the error of a fetch that found no
 * connection. The warning hides while there is an error, so the sentence does not show twice.
 */
const WAITS = 'The Corvalen plugin in Figma waits for your permission. Allow it in the settings, under Figma.';
const NO_VARIABLES = 'No variables found in this Figma file. The file may not have Figma variables defined.';

export function FigmaImportDialog({ source, onImport, onClose }: FigmaImportDialogProps) {
  const [status, setStatus] = useState<FigmaStatus | null>(null);
  const [url, setUrl] = useState('');
  const { error, isBusy: isFetching, attempt } = useAttempt();
  const [variables, setVariables] = useState<FigmaVariableMap | null>(null);
  // False while the status is still unknown. Until then the address field shows, and it gives way
  // to the button if the plugin turns out to be connected and `mcp` is not.
  const hasPlugin = status?.plugin.connected ?? false;
  const canFetch = FIGMA_URL_PATTERN.test(url) && !isFetching;

  useEffect(() => {
    // A failure is swallowed here: `status` stays null and the address field stays usable.
    // `fetchVariables` asks again inside `attempt`.
    source.figmaAuthStatus().then(setStatus, () => {});
  }, [source]);

  const fetchVariables = (address?: string) =>
    attempt(async () => {
      // The old list goes first. If this fetch fails, no earlier result is left for the footer to
      // import.
      setVariables(null);
      // The plugin may have been started or closed since the dialog opened, so the first answer is
      // not relied on. Storing the new one also redraws the ways in, even when the connection
      // check then throws.
      const now = await source.figmaAuthStatus();
      setStatus(now);
      if (!now.connected) throw new Error(now.plugin.pendingRequest ? WAITS : NOT_CONNECTED);
      const found = await source.extractFigmaVariables(address);
      // Null and an empty map both end here, as `found ?? {}` has 0 keys in either case. So the
      // list below is not drawn for an empty result.
      if (Object.keys(found ?? {}).length === 0) throw new Error(NO_VARIABLES);
      setVariables(found);
    });
  const submit = (event: FormEvent) => {
    event.preventDefault();
    // The pattern matches inside a longer text too, so an address pasted with spaces around it
    // passes `canFetch` and is trimmed here.
    if (canFetch) void fetchVariables(url.trim());
  };

  return (
    <ModalDialog
      title="Import Tokens from Figma"
      onClose={onClose}
      footer={
        variables && (
          <>
            <Button variant="tertiary" size="small" onClick={onClose}>
              Cancel
            </Button>
            <Button size="small" onClick={() => onImport(variables)}>
              Import via AI
            </Button>
          </>
        )
      }
    >
      <div className="token-dialog figma-import">
        {hasPlugin && (
          <Button variant="secondary" size="small" disabled={isFetching} onClick={() => void fetchVariables()}>
            {['Import from open file', status?.plugin.fileName].filter(Boolean).join(': ')}
          </Button>
        )}
        {(status?.mcp.connected || !hasPlugin) && (
          <form className="figma-import__address" onSubmit={submit}>
            <TextInput
              size="small"
              aria-label="Figma file"
              placeholder="Paste a Figma file URL..."
              autoFocus={!hasPlugin}
              value={url}
              onChange={(event) => setUrl(event.target.value)}
            />
            <Button type="submit" variant="secondary" size="small" disabled={!canFetch}>
              Fetch
            </Button>
          </form>
        )}
        {!hasPlugin && status?.plugin.pendingRequest && !error && (
          <Alert variant="warning">
            {WAITS}{' '}
            <Button
              variant="secondary"
              size="small"
              onClick={() => {
                onClose();
                openSettings('figma');
              }}
            >
              Open the settings
            </Button>
          </Alert>
        )}
        <p className="dialog-field__hint">
          {hasPlugin
            ? 'Extracts Figma variables (colors, typography, effects) from the file open in Figma.'
            : 'Extracts Figma variables (colors, typography, effects) from the file. Run the Corvalen plugin in Figma to import without a URL.'}
        </p>
        {isFetching && (
          <p className="figma-import__busy">
            <Spinner size="small" announce={false} />
            Fetching variables from Figma...
          </p>
        )}
        {error && <Alert variant="error">{error}</Alert>}
        {variables && <FoundVariables variables={variables} />}
      </div>
    </ModalDialog>
  );
}

function FoundVariables({ variables }: { variables: FigmaVariableMap }) {
  // Kinds that count 0 are left out: two colors and one other read “Found 3 variables · 2 colors ·
  // 1 other”.
  const kinds = Object.entries(countFigmaVariableKinds(variables)).filter(([, count]) => count > 0);
  return (
    <>
      <p className="figma-import__summary" role="status">
        Found {Object.keys(variables).length} variables{kinds.map(([kind, count]) => ` · ${count} ${kind}`)}
      </p>
      <ul className="figma-import__variables">
        {Object.entries(variables).map(([name, { value, resolvedType }]) => (
          <li key={name} className="figma-import__variable">
            <span className="figma-import__swatch" style={isHexColor(value) ? { background: value } : undefined} />
            <span className="figma-import__name">{name}</span>
            <span className="figma-import__value">{value}</span>
            <Badge size="extra-small">{resolvedType}</Badge>
          </li>
        ))}
      </ul>
    </>
  );
}
