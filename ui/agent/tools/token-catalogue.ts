/*
 * Turns the token layers of a project into the plain text that a prompt carries. The layers worth
 * showing are picked first; each is then flattened, grouped by category and printed as one line
 * per category. Layers without tokens drop out, and when none is left a single sentence takes the
 * place of the list.
 */
import type { TokenLayers } from '../../../common/tokens/token-layers.ts';
import { tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import {
  type FlatToken,
  flattenTokens,
  groupTokensByCategory,
  referenceTarget,
} from '../../../common/tokens/token-tree.ts';
import { tokenValueText } from '../../../common/tokens/token-values.ts';

export interface TokenCatalogueOptions {
  cssPrefix?: string;
  /** A large palette must not swamp the prompt. */
  maxPerGroup?: number;
  /**
   * Ids that the project lacks are passed over. If none remains, the default choice applies;
   * otherwise the sections follow the order given here.
   */
  preferredLayers?: string[];
}

/** The project's tokens as the agent reads them: custom properties by layer and category. */
export function tokenListForPrompt(
  layers: TokenLayers,
  { cssPrefix = '', maxPerGroup = 60, preferredLayers = [] }: TokenCatalogueOptions = {},
): string {
  // A token that refers to another shows just its name, while a raw value follows in brackets, as
  // in `--ds-color-page (#fff)`.
  const entry = ({ path, token: { $value } }: FlatToken) => {
    const name = tokenPathToCssVar(path, cssPrefix);
    return referenceTarget($value) === null ? `${name} (${tokenValueText($value)})` : name;
  };
  const sections = listedLayers(layers, preferredLayers).flatMap((id) => {
    const groups = [...groupTokensByCategory(flattenTokens(layers.get(id)))].map(([category, tokens]) => {
      const more = tokens.length > maxPerGroup ? ` … and ${tokens.length - maxPerGroup} more` : '';
      return `${category}: ${tokens.slice(0, maxPerGroup).map(entry).join(', ')}${more}`;
    });
    // An empty array makes flatMap drop the layer, so no heading stands without tokens below it.
    return groups.length > 0 ? [[`${id} tokens:`, ...groups].join('\n')] : [];
  });
  if (sections.length === 0) return 'This project defines no design tokens yet.';
  return [
    'Design tokens available (use as var(--token-name)):',
    ...sections,
    ...(cssPrefix
      ? [
          `Every custom property in this project is prefixed \`--${cssPrefix}-\`. Use the names exactly as written above.`,
        ]
      : []),
  ].join('\n\n');
}

/** The layers that components are meant to use. */
function listedLayers(layers: TokenLayers, preferred: string[]): string[] {
  const ids = [...layers.keys()];
  const wanted = preferred.filter((id) => ids.includes(id));
  if (wanted.length > 0) return wanted;
  // Presence decides, not content: an empty semantic layer still keeps the primitive one out of
  // the list.
  if (ids.includes('semantic')) return ['semantic', 'component'].filter((id) => ids.includes(id));
  // Without a semantic layer the first of several is left out, so `palette, roles` gives `roles`.
  // A sole layer is listed, since nothing else could be.
  return ids.length > 1 ? ids.slice(1) : ids;
}
