import { useActivity } from '../../agent/run.ts';
import { PreviewPlaceholder } from '../preview-placeholder.tsx';
import { Waiting } from '../states/waiting.tsx';

/** In the place of a component that isn't written yet: what the agent does, or how to begin. */
export function NothingYet({ description }: { description: string }) {
  const activity = useActivity();
  return activity === null ? <PreviewPlaceholder description={description} /> : <Waiting label={activity} />;
}
