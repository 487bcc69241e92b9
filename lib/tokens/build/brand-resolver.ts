/*
 * Writes one JSON document that lists a brand's layers as sets and its modes as contexts of a
 * single modifier. The paths come from the token layout and are turned into references relative to
 * the document's own folder, without a look at whether the files exist.
 */
import { dirname, join } from 'node:path';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { writeJson } from '../../files/json-file.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { brandDirPath, layerIds, modeFilePath, overlayModes, tokenFilePath } from '../../layout/token-paths.ts';

/** Describes a brand's layers and modes to other tools, in its folder. Corvalen never reads it back. */
export async function writeBrandResolver(layout: TokenLayout, brand: string): Promise<void> {
  if (layout.hostOwned || !layout.modes) return;
  const path = join(brandDirPath(layout, brand), 'tokens.resolver.json');
  await writeJson(path, resolverDocumentFor(layout, brand, dirname(path)));
}

/** In the DTCG resolver format; its references are relative to `folder`. */
function resolverDocumentFor(layout: TokenLayout, brand: string, folder: string) {
  // An empty list for null lets flatMap drop the layers that have no file for a mode.
  const reference = (path: string | null) => (path === null ? [] : [{ $ref: portableRelative(folder, path) }]);
  const layers = layerIds(layout);
  const defaultContext = layout.modes?.defaultContext ?? '';
  // The modifier comes last in the resolution order, so that a mode's values win over those of the
  // sets.
  return {
    name: brand,
    version: '2025.10',
    description: `Corvalen token layout for the "${brand}" brand. Generated; edit corvalen.yml instead.`,
    sets: Object.fromEntries(layers.map((id) => [id, { sources: reference(tokenFilePath(layout, brand, id)) }])),
    modifiers: {
      mode: {
        default: defaultContext,
        contexts: Object.fromEntries([
          [defaultContext, []],
          ...overlayModes(layout).map((mode) => [
            mode,
            layers.flatMap((id) => reference(modeFilePath(layout, brand, id, mode))),
          ]),
        ]),
      },
    },
    resolutionOrder: [...layers.map((id) => ({ $ref: `#/sets/${pointerSegment(id)}` })), { $ref: '#/modifiers/mode' }],
  };
}

/** A fragment is percent-encoded, its pointer writes "/" as "~1". */
function pointerSegment(name: string): string {
  // The tilde has to go first: in the other order "a/b" would become "a~1b" and then "a~01b".
  return encodeURIComponent(name.replaceAll('~', '~0').replaceAll('/', '~1'));
}
