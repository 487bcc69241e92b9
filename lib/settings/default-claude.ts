/** The Claude model of whoever has chosen none. Models are retired within a year or two, and a question to one ends in 404. */
import { CLAUDE_MODEL } from '../../common/account/settings.ts';

/** Defaults that earlier releases stored as if the user had chosen them. */
const FORMER_DEFAULTS: readonly string[] = ['claude-sonnet-4-5-20250929'];

export const chosenClaude = (stored: string | null): string | null =>
  stored === null || FORMER_DEFAULTS.includes(stored) ? null : stored;

let current: string = CLAUDE_MODEL;

export const defaultClaude = (): string => current;

/** As Anthropic lists it. */
interface ListedModel {
  id: string;
  line?: string | null;
  /** Whoever comes anew gets no answer from one that is "deprecated", though it is still listed. */
  lifecycle?: string;
  /** ISO 8601. */
  created_at?: string;
}

/** Once the maker's own list lacks the default among the active models, its newest active Sonnet takes the place. */
export function followClaudeList(models: readonly ListedModel[]): void {
  const active = models.filter(({ lifecycle = 'active' }) => lifecycle === 'active');
  if (active.some(({ id }) => id === current || id.startsWith(`${current}-20`))) return;
  const [newest] = active
    .filter(({ id, line }) => (line ?? id).includes('sonnet'))
    .sort((one, other) => (other.created_at ?? '').localeCompare(one.created_at ?? ''));
  if (newest) current = newest.id;
}
