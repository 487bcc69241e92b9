/*
 * Lists platforms that are in the cloud but not on this machine, each with a removal in two steps.
 * The state of that removal belongs to the caller's `retiring`: a row compares its id with it and
 * reports clicks through `ask` and `remove`.
 */
import './cloud-only-platforms.css';
import { Button } from '../../kit/kit.ts';
import { HeaderMenuSection } from './header-menu.tsx';
import type { CloudOnlyPlatform, Retiring } from './retiring-platforms.ts';

export interface CloudOnlyPlatformsProps {
  platforms: CloudOnlyPlatform[];
  isBusy: boolean;
  retiring: Retiring;
}

export function CloudOnlyPlatforms({ platforms, isBusy, retiring }: CloudOnlyPlatformsProps) {
  const { confirming, removing, ask, remove } = retiring;
  // One removal under way locks the buttons in the other rows too. While 'flutter' is being
  // removed, its row reads “Removing…” and the row of 'compose' has its button disabled. `isBusy`
  // alone leaves Keep usable, as that just takes the question back.
  const isRemoving = removing !== null;
  return (
    <HeaderMenuSection label="In the cloud only">
      {platforms.map(({ id, name }) => (
        <div key={id} className="cloud-only-platforms__row">
          <span
            className="cloud-only-platforms__name"
            title={`Your team pushed ${name} components, but this machine has no ${name} library. Removing it drops it from releases and agent listings; its history is kept, and a teammate who still builds it will push it again.`}
          >
            {name}
          </span>
          {confirming === id || removing === id ? (
            <>
              <Button variant="ghost" size="small" disabled={isRemoving} onClick={() => ask(null)}>
                Keep
              </Button>
              <Button variant="danger" size="small" disabled={isBusy || isRemoving} onClick={() => remove(id)}>
                {removing === id ? 'Removing…' : 'Remove'}
              </Button>
            </>
          ) : (
            <Button variant="ghost" size="small" disabled={isBusy || isRemoving} onClick={() => ask(id)}>
              Remove from cloud
            </Button>
          )}
        </div>
      ))}
    </HeaderMenuSection>
  );
}
