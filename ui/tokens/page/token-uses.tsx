/*
 * Gathers what uses a token and lists it as text. `usesOf` joins two sources, the documents in the
 * editor's state and the search through the bridge, and `TokenUses` writes each result as one
 * line.
 */
import { shownPath } from '../../../common/tokens/token-tree.ts';
import './token-uses.css';
import { failureText } from '../../../common/text/failure-text.ts';
import { type TokenUse, usesInBrand } from '../../../common/tokens/token-uses.ts';
import { findTokenUses } from '../../bridge/tokens.ts';
import type { TokenEditorState } from '../state/editor-state.ts';

type Use = TokenUse | { failure: string };

/** Who would miss a token: by the files, and for the brand shown by what is unsaved, too. */
export async function usesOf(
  { documents, activeBrand }: TokenEditorState,
  layer: string,
  path: string,
): Promise<Use[]> {
  const shown = usesInBrand(documents, path, activeBrand);
  try {
    // The active brand is already covered by `shown`, so its uses are dropped here to avoid
    // doubles. Uses that carry no brand stay.
    const others = (await findTokenUses(layer, path)).filter((use) => !('brand' in use) || use.brand !== activeBrand);
    return [...shown, ...others];
  } catch (reason) {
    // A failed search doesn't reject: it becomes the last entry, after what the documents gave.
    return [...shown, { failure: failureText(reason) }];
  }
}

interface TokenUsesProps {
  head: string;
  uses: readonly Use[];
  activeBrand: string;
}

export function TokenUses({ head, uses, activeBrand }: TokenUsesProps) {
  const tellOf = (use: Use): string => {
    if ('failure' in use) return `Other uses could not be looked for: ${use.failure}`;
    if ('platform' in use) return `${use.name} (${use.platform})`;
    // Layer “semantic” in mode “dark” gives “semantic, dark”; a brand is added only when it isn't
    // the active one, and empty parts fall out.
    const place = [use.layer, use.mode, use.brand !== activeBrand && `brand ${use.brand}`].filter(Boolean).join(', ');
    return `${shownPath(use.path)} (${place})`;
  };
  return (
    <>
      {head}
      <ul className="token-uses">
        {uses.map(tellOf).map((text) => (
          <li key={text}>{text}</li>
        ))}
      </ul>
    </>
  );
}
