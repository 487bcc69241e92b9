/*
 * Turns a folder into a short ranked list of configurations, each tried out on the files before it
 * is offered. A scan and a summary of the present layout run side by side, and the tokens that the
 * summary counts decide how candidates are picked from the scan. The trees that are kept get
 * ordered, and each goes through the same steps: leave out alternatives, find the CSS prefix, find
 * the build, compose the configuration, dry-run it. All proposals share one scan and one set of
 * found documents.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  CurrentLayoutSummary,
  TokenConfigProposal,
  TokenImportProposal,
} from '../../common/tokens/token-import.ts';
import { isRecord } from '../../common/values/records.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { CORVALEN_CONFIG_FILENAME } from '../layout/corvalen-config.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { tokenFilePath } from '../layout/token-paths.ts';
import { withoutAlternatives } from './discovery/alternative-documents.ts';
import { dryRunConfig } from './discovery/config-dry-run.ts';
import { detectCssPrefix } from './discovery/css-prefix-inference.ts';
import { type FoundDocument, findDocuments } from './discovery/left-out.ts';
import { proposeConfigForCandidate, renderCorvalenYaml } from './discovery/proposed-config.ts';
import {
  DEFAULT_SCAN_LIMITS,
  type ScanLimits,
  scanForTokenTrees,
  type TokenTreeScan,
} from './discovery/scan-token-trees.ts';
import { soundestFirst } from './discovery/soundest-first.ts';
import { detectTokenBuild, type ScriptSelector } from './discovery/token-build-detection.ts';
import { candidatesFromScan } from './discovery/tree-candidates.ts';
import type { ReadTree } from './discovery/tree-documents.ts';
import { tokensOf } from './older-form.ts';

/**
 * Cuts the list before it is ordered by soundness, so a candidate past the fifth is never weighed
 * at all.
 */
const MAX_PROPOSALS = 5;

interface ProposalOptions {
  limits?: ScanLimits;
  /** Named in the comments of the proposed file. */
  docsUrl?: string;
  /** Asked at most once, for the best candidate, when its build script is not plain to see. */
  selectScript?: ScriptSelector | null;
}

/** Looks for token trees in a folder and proposes a `corvalen.yml` for the best of them. Writes nothing. */
export async function buildImportProposal(root: string, options: ProposalOptions = {}): Promise<TokenImportProposal> {
  const [scan, current] = await Promise.all([
    scanForTokenTrees(root, options.limits ?? DEFAULT_SCAN_LIMITS),
    describeCurrentLayout(root),
  ]);
  // Many systems keep their tokens in `tokens` too, but arranged in another way: the project would open empty.
  const builtInDir = current.tokensRead > 0 ? 'tokens' : null;
  const found = candidatesFromScan(scan, builtInDir).slice(0, MAX_PROPOSALS);
  const trees = await soundestFirst(root, scan, found, builtInDir);
  const documents = await findDocuments(root, scan);
  // A tree's index here is its rank after the ordering, so only the first may put the script
  // question and the others get null in its place. An existing configuration that can't be read
  // counts as none, like a missing one.
  const [proposals, existingConfig] = await Promise.all([
    Promise.all(
      trees.map((tree, rank) =>
        propose(root, tree, { scan, documents }, rank === 0 ? options : { ...options, selectScript: null }),
      ),
    ),
    readFile(join(root, CORVALEN_CONFIG_FILENAME), 'utf8').catch(() => null),
  ]);
  // A configuration whose base folder is missing doesn't count as configured, so an import can
  // still be recommended there. One proposal that reads a single token is enough, whatever its
  // rank.
  return {
    existingConfig,
    proposals,
    current,
    recommended:
      !current.configured && current.tokensRead === 0 && proposals.some((proposal) => proposal.dryRun.tokensRead > 0),
    truncated: scan.truncated,
    scanned: scan.entriesScanned,
  };
}

async function propose(
  root: string,
  tree: ReadTree,
  { scan, documents }: { scan: TokenTreeScan; documents: FoundDocument[] },
  { docsUrl, selectScript }: ProposalOptions,
): Promise<TokenConfigProposal> {
  const { candidate, notes, modes, layerIds } = withoutAlternatives(tree);
  // The build search and the configuration both take the stylesheets found along with the prefix,
  // so this step comes before them.
  const cssPrefix = await detectCssPrefix(root, tree, scan.cssFiles);
  const { prefix, builtCss } = cssPrefix;
  const build = await detectTokenBuild(root, candidate.dir, { builtCss, selectScript });
  const config = proposeConfigForCandidate(candidate, {
    cssPrefix: prefix ?? '',
    builtCss,
    build: build.build ?? undefined,
    modes,
    layerIds,
  });
  const dryRun = await dryRunConfig(root, config, candidate.brands, documents);
  return {
    candidate,
    config,
    yaml: renderCorvalenYaml(config, docsUrl),
    dryRun: { ...dryRun, notes: [...dryRun.notes, ...notes] },
    cssPrefix,
    build,
  };
}

/** What the project reads as before any change. */
async function describeCurrentLayout(root: string): Promise<CurrentLayoutSummary> {
  const layout = resolveTokenLayout(root);
  const manifest = await readJsonLeniently(layout.brandsManifestPath);
  const active = isRecord(manifest) && typeof manifest.active === 'string' ? manifest.active : '';
  // Each layer is counted on its own, and a failure becomes 0 only where the counts are awaited
  // below: layers of 12 and 30 tokens beside one that throws give 42. Without an active brand in
  // the manifest, the preferred one is counted.
  const counts = layout.layers.map(async ({ id }) => {
    const path = tokenFilePath(layout, active || layout.preferredBrand, id);
    return path ? tokensOf(await readJsonLeniently(path)).length : 0;
  });
  return {
    // A path that leaves the project reads as no document.
    tokensRead: (await Promise.all(counts.map((count) => count.catch(() => 0)))).reduce((sum, count) => sum + count, 0),
    configured: layout.configPath !== null && existsSync(layout.baseDir),
    hasManifest: existsSync(layout.brandsManifestPath),
  };
}
