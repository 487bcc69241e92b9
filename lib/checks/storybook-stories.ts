import { type Story, storiesOf } from '../../common/canvas/story-index.ts';

/** A large Storybook that has just started reads all its stories first. */
const INDEX_MS = 60_000;

/** Where the stories come from. */
export interface RunningStorybook {
  /** Without a "/" at its end. */
  address: string;
  /** The folder that it runs in, as the user would name it in a terminal in the project. */
  folder: string;
  /** What the platform calls a component's stories file. */
  storyFileOf(componentName: string): string;
}

/**
 * A component's stories, from the project's running Storybook: those of the given names, or all. Fails with what to do
 * when there are none.
 */
export async function findStories(
  { address, folder, storyFileOf }: RunningStorybook,
  componentName: string,
  names: readonly string[] = [],
): Promise<Story[]> {
  const indexAddress = `${address}/index.json`;
  const response = await fetch(indexAddress, { signal: AbortSignal.timeout(INDEX_MS) }).catch((error) => {
    throw new Error(
      `Could not reach Storybook at ${address}. Is it running? Start it with: cd ${folder} && npm run storybook. (${networkReason(error)})`,
    );
  });
  if (!response.ok) {
    throw new Error(
      `Storybook responded with ${response.status} at ${indexAddress}. Ensure Storybook is fully started.`,
    );
  }
  const stories = storiesOf(await response.json().catch(() => null), componentName);
  if (stories.length === 0) {
    throw new Error(
      `No stories found for component "${componentName}" in Storybook. Check that ${storyFileOf(componentName)} exists and Storybook has reloaded.`,
    );
  }
  const unknown = names.find((name) => !stories.some((story) => story.name === name));
  if (unknown !== undefined) {
    throw new Error(
      `Story export "${unknown}" not found for component "${componentName}". Available: ${stories.map(({ name }) => name).join(', ')}`,
    );
  }
  return names.length === 0 ? stories : stories.filter(({ name }) => names.includes(name));
}

/** Node itself only says that the fetch failed. */
function networkReason({ message, cause }: Error): string {
  const { message: reason, code } = (cause ?? {}) as NodeJS.ErrnoException;
  return reason || code || message;
}
