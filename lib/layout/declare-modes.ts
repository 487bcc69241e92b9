import { join } from 'node:path';
import { updateFile } from '../files/atomic-file.ts';
import { setConfigValue } from './config-edit.ts';
import { CORVALEN_CONFIG_FILENAME, readCorvalenConfig } from './corvalen-config.ts';
import { resolveTokenLayout } from './token-layout.ts';

/**
 * Says in `corvalen.yml` that light and dark are modes, where only the resolver document tells so. Needed before a project
 * goes to the cloud: text studios would have them there as two brands.
 */
export async function declareColorModes(projectRoot: string): Promise<void> {
  const { config, fault } = readCorvalenConfig(projectRoot);
  const { resolverPath, modes, layers, fixedBrands, defaultBrand } = resolveTokenLayout(projectRoot);
  const tokens = config.tokens as Record<string, unknown> | undefined;
  const [file, ...others] = Object.values(modes?.files ?? {});
  const isOwn = layers.some(({ id, shared }) => !shared && modes?.layerIds.includes(id));
  const isDerived = resolverPath !== null && fixedBrands?.length === 1 && isOwn && file && others.length === 0;
  if (fault || !modes || !isDerived || tokens?.modes) return;
  const values = {
    brands: fixedBrands,
    defaultBrand,
    modes: { contexts: modes.contexts, layers: modes.layerIds, file },
  };
  await updateFile(join(projectRoot, CORVALEN_CONFIG_FILENAME), (text) =>
    Object.entries(values).reduce((edited, [key, value]) => setConfigValue(edited, 'tokens', key, value), text ?? ''),
  );
}
