/** What the model is told of a request, beside the system prompt. */
import { componentFileNames } from '../../../common/components/component-file-names.ts';
import type { ComponentFiles } from '../../../common/components/components.ts';
import { readYamlRecord } from '../../../common/text/yaml-record.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import type { ChatMessage } from '../session/session-state.ts';
import { sharedText } from '../tools/component-files.ts';

/** `brief` is what the pass before the run has found. */
export function generationRequest(request: string, brief: string | null): string {
  const text = `Create a component or recipe for: ${request}

IMPORTANT: If reference images are attached, you MUST faithfully reproduce the visual design shown: the exact shapes (trapezoids, angles, curves), colors, spacing, layering and state variations. Study the image carefully. Use CSS techniques such as clip-path, polygon(), transforms and gradients. Do not simplify distinctive shapes into generic rectangles.`;
  if (!brief) return text;
  return `${text}

A fast exploration agent has already surveyed the project for this request: its brief below lets you skip redundant reads, but it is a starting point and not ground truth, so read again whatever you need to verify.

<context_brief>
${brief}
</context_brief>`;
}

/** For a model that has not seen the artifact yet. The platform's own file names tell it what it reads. */
export function restatedChange(
  request: string,
  artifact: Artifact,
  platformYaml = '',
  onDisk: Pick<ComponentFiles, 'fileNames' | 'sharedFiles'> = {},
): string {
  const { artifactKind, componentName: name, component, spec } = artifact;
  const parts = [
    `The ${artifactKind} name is "${name}". Apply this change: ${request}`,
    'If reference images are attached, use them as visual reference when applying changes.',
  ];
  if (component) {
    const files = onDisk.fileNames ?? componentFileNames(readYamlRecord(platformYaml), name);
    parts.push(`=== Current ${files.source} ===\n${component.tsx}`);
    if (component.css) parts.push(`=== Current ${files.style} ===\n${component.css}`);
    if (component.stories) parts.push(`=== Current ${name}.stories ===\n${component.stories}`);
  }
  if (spec) parts.push(`=== Current spec ===\n${spec}`);
  parts.push(...sharedText(onDisk.sharedFiles ?? []));
  return parts.join('\n\n');
}

/** In characters. A work order may hold months of talk. */
const MOST_SAID = 24_000;
const LONGEST_SAID = 4000;

/** `missed` is what stands in the conversation and the model doesn't know: from runs that were broken off, or long ago. */
export function withMissed(request: string, missed: readonly ChatMessage[]): string {
  if (missed.length === 0) return request;
  let left = MOST_SAID;
  const said = missed.map(({ role, text }) => {
    const whole = text.length > LONGEST_SAID ? `${text.slice(0, LONGEST_SAID)}… (cut)` : text;
    return `${role === 'user' ? 'User' : 'You'}: ${whole}`;
  });
  const first = said.findLastIndex((text) => {
    left -= text.length;
    return left < 0;
  });
  return `${request}

This may go on from what was said before. Where your work was broken off, it may have left changes in the files:

${[...(first === -1 ? [] : ['(Older messages are left out.)']), ...said.slice(first + 1)].join('\n\n')}`;
}
