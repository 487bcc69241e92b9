import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { parse } from 'yaml';
import { isRecord } from '../../common/values/records.ts';
import { updateFile } from '../files/atomic-file.ts';
import { writeBrandsManifest } from '../layout/brands-manifest.ts';
import { CORVALEN_CONFIG_FILENAME } from '../layout/corvalen-config.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { approveCommands } from '../permissions/approved-commands.ts';
import { tokenBuildCommands } from '../permissions/project-commands.ts';

/**
 * Writes a confirmed proposal as `corvalen.yml`, never over an existing one, and records the brands it holds when the
 * project has no brands manifest yet. Answers the absolute paths of what was written.
 */
export async function writeCorvalenConfig(
  root: string,
  yaml: string,
  brands: string[] = [],
): Promise<{ configPath: string; brandsManifestPath: string | null }> {
  const configPath = join(root, CORVALEN_CONFIG_FILENAME);
  await updateFile(configPath, (current) => {
    if (current !== null) {
      throw new Error('corvalen.yml already exists in this project. Corvalen will not overwrite it.');
    }
    if (!isRecord(parse(yaml))) throw new Error('The proposed corvalen.yml is not valid YAML.');
    return yaml;
  });

  const layout = resolveTokenLayout(root);
  // The designer has just confirmed it.
  await approveCommands(root, tokenBuildCommands(layout));
  const recorded = layout.fixedBrands ?? brands;
  const active = recorded.find((brand) => brand === layout.preferredBrand) ?? recorded[0];
  if (active === undefined || existsSync(layout.brandsManifestPath)) return { configPath, brandsManifestPath: null };
  await writeBrandsManifest(layout, { active, brands: recorded });
  return { configPath, brandsManifestPath: layout.brandsManifestPath };
}
