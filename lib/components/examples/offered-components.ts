/*
 * Pairs each component with the parsed spec that its implementation still follows. The spec index
 * and the component listing are read once and shared by the lookups, which run side by side; the
 * answer keeps the order of the input. A component's own record supplies the id for finding its
 * spec file and the state to compare the text with.
 */
import { join } from 'node:path';
import { filledText } from '../../../common/text/filled-text.ts';
import { readYamlRecord } from '../../../common/text/yaml-record.ts';
import { readTextFile } from '../../files/atomic-file.ts';
import type { PlatformContext } from '../../layout/platform-context.ts';
import { readImplementationMetadata, summarizeConformance } from '../component-metadata.ts';
import { componentsIn } from '../library-components.ts';
import { renderingFiles } from '../rendering-files.ts';
import { findSpecFile, readSpecIndex } from '../spec-files.ts';
import type { OfferedComponent } from './simple-element.ts';

/** Adds what the specs say of a package's components. What a spec asks for since a component was made isn't there yet. */
export async function withSpecs(
  { conventions, componentsDir }: Pick<PlatformContext, 'conventions' | 'componentsDir'>,
  specsDir: string,
  components: readonly Omit<OfferedComponent, 'spec'>[],
): Promise<OfferedComponent[]> {
  const specs = await readSpecIndex(specsDir);
  const found = componentsIn(conventions, componentsDir);
  return Promise.all(
    components.map(async ({ name, exports }) => {
      const metadata = await readImplementationMetadata(renderingFiles(conventions, componentsDir, name, found).record);
      const file = findSpecFile(specs, name, filledText(metadata?.componentId));
      const text = file && (await readTextFile(join(specsDir, file)));
      // A missing file, an empty text and a stale record all end in a null spec.
      const isFollowed = text && summarizeConformance(name, metadata, text).status !== 'stale';
      return { name, exports, spec: isFollowed ? readYamlRecord(text) : null };
    }),
  );
}
