import { ownWords } from '../../../common/agent/own-words.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import type { RunKind } from '../tools/tool.ts';

const LONGEST_REQUEST = 60;

/** What a run has done, in one line for the history of the project. */
export function summaryOf(
  kind: RunKind,
  isNew: boolean,
  { artifactKind, componentName }: Artifact,
  text: string,
): string {
  if (isNew) return `Create ${artifactKind === 'recipe' ? 'recipe ' : ''}${componentName}`;
  // The request is worded by the studio then.
  if (kind === 'generation') return `Update ${componentName}`;
  const request = ownWords(text).replace(/\s*\n\s*/g, ' ');
  const cut = request.length > LONGEST_REQUEST ? `${request.slice(0, LONGEST_REQUEST)}...` : request;
  return `Update ${componentName}: ${cut}`;
}
