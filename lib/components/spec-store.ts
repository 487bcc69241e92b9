/** Writes the specs, which all platforms share. */
import { access } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ImplementationMetadata } from '../../common/components/components.ts';
import { mergeSpec } from '../../common/specs/merge-spec.ts';
import { parseSpecForDisplay } from '../../common/specs/spec-source.ts';
import { toDisplayText } from '../../common/specs/value-text.ts';
import { inLineEndsOf } from '../../common/text/line-ends.ts';
import { assertValidYaml } from '../../common/text/yaml-validation.ts';
import { isSameValue } from '../../common/values/records.ts';
import type { Saved } from '../../common/values/saved.ts';
import { inTurn, type KeepSaved, readTextLeniently, updateFile } from '../files/atomic-file.ts';
import { componentIdOf } from '../layout/conformance-record.ts';
import { requireActivePlatform } from '../layout/platform-context.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { readImplementationMetadata, summarizeConformance } from './component-metadata.ts';
import { assertAddressableComponentName } from './component-paths.ts';
import { type RenderingFiles, recordRendering, renderingFiles, requireInside } from './rendering-files.ts';
import { readSpecIndex, specPathForWriting } from './spec-files.ts';
import { keepFollowedSpecs } from './spec-renderings.ts';

export type SavedSpec = Saved<string> & {
  /** The active platform, when its component followed the spec up to this change. */
  followedOn?: string;
};

/** With `base`, the text that `yaml` was made from, only the difference goes into the file. */
export async function writeSpec(projectRoot: string, name: string, yaml: string, base?: string): Promise<SavedSpec> {
  assertAddressableComponentName(name);
  const label = `The spec for "${name}"`;
  const check = (text: string) => assertValidYaml(label, text, { requireMapping: true });
  // What others have put right since counts, so an edit is only looked at in its place.
  if (base === undefined) check(yaml);
  const specsDir = specsFolder(projectRoot);
  // To the end, record included, or quitting in the middle would leave the component behind its own spec.
  return inTurn(specsDir, async () => {
    // The spec is saved whatever the platform's library is like.
    const rendering = await activeRendering(projectRoot, name).catch((error: Error) => error);
    const isFound = !(rendering instanceof Error);
    const record = isFound ? await readImplementationMetadata(rendering.record) : null;
    const componentId = isFound ? componentIdOf(record, name) : null;
    const path = await specPathForWriting(specsDir, name, componentId);
    await requireInside(projectRoot, path);
    if (!base && (await isCopy(specsDir, basename(path), yaml))) return { ok: true, now: yaml };

    // Without it, the records only say less of what has changed.
    await keepFollowedSpecs(projectRoot, basename(path)).catch(() => {});
    let saved: SavedSpec = { ok: true, now: yaml };
    let before = '';
    await updateFile(path, (now) => {
      before = now ?? '';
      const edited = inLineEndsOf(now, yaml);
      if (base === undefined) return edited;
      // The spec that was edited may bear another component's name, which only the record tells.
      if (now === null && base && !isFound) throw rendering;
      const isThere = now !== null && now.trim() !== '';
      if (isThere && !parseSpecForDisplay(now).ok) check(now);
      const { text, clashes } = isThere
        ? mergeSpec(inLineEndsOf(now, base), edited, now)
        : { text: edited, clashes: [] };
      check(text);
      if (clashes.length > 0) {
        saved = { ok: false, clashes, now: now as string };
        return null;
      }
      if (text !== edited) saved = { ok: true, now: text };
      return text;
    });
    // The next write of the component brings its record in step, if this fails.
    if (saved.ok && isFound) {
      await recordWritten(projectRoot, rendering).catch(() => {});
      // Whatever others have changed since then, they have yet to compare.
      if (hasFollowed(name, record, base ?? before)) return { ...saved, followedOn: rendering.platform };
    }
    return saved;
  });
}

/**
 * Puts a spec into place as it is, for what brings another copy's specs. Whether the components follow it already, their
 * own records say. `isExpected` gets the text that the file holds by now; when it says no, nothing is written and the
 * answer is false.
 */
export function replaceSpec(
  projectRoot: string,
  path: string,
  yaml: string,
  isExpected: (now: string | null) => boolean,
  keepSaved?: KeepSaved,
): Promise<boolean> {
  const specsDir = specsFolder(projectRoot);
  return inTurn(specsDir, async () => {
    await requireInside(projectRoot, path);
    let isReplaced = true;
    const replace = (now: string | null) => {
      isReplaced = isExpected(now);
      return isReplaced ? inLineEndsOf(now, yaml) : null;
    };
    await updateFile(path, replace, { keepSaved });
    return isReplaced;
  });
}

async function activeRendering(projectRoot: string, name: string): Promise<RenderingFiles & { platform: string }> {
  const { id, conventions, componentsDir } = await requireActivePlatform(projectRoot);
  return { ...renderingFiles(conventions, componentsDir, name), platform: id };
}

/** Nothing is behind a spec that wasn't there. */
function hasFollowed(name: string, record: ImplementationMetadata | null, spec: string): boolean {
  const { status, implementedSpecHash } = summarizeConformance(name, record, spec);
  return spec.trim() === '' ? implementedSpecHash === null : status === 'synced' || status === 'deviated';
}

async function recordWritten(projectRoot: string, rendering: RenderingFiles): Promise<void> {
  await access(rendering.source);
  await recordRendering(projectRoot, rendering, { isCompared: false });
}

/**
 * Whether a new file would only repeat what another says. A component that is ported under another name brings its spec
 * along before it has the id that joins the two; with a copy, each would go its own way from then on.
 */
async function isCopy(specsDir: string, file: string, yaml: string): Promise<boolean> {
  const { files } = await readSpecIndex(specsDir);
  if (files.has(file)) return false;
  const texts = await Promise.all([...files].map((other) => readTextLeniently(join(specsDir, other))));
  // Models don't keep every blank and comment of what they hand on.
  const spec = parseSpecForDisplay(yaml);
  if (!spec.ok) return false;
  const name = toDisplayText(spec.spec.name);
  return texts.some((text) => text.includes(name) && isSameValue(parseSpecForDisplay(text), spec));
}
