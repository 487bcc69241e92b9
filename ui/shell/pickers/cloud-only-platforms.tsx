import './cloud-only-platforms.css';
import { useState } from 'react';
import { Button } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { HeaderMenuSection } from './header-menu.tsx';

/** A platform that the project's cloud copy holds and this machine has no library for. */
export interface CloudOnlyPlatform {
  id: string;
  name: string;
}

export type Retiring = ReturnType<typeof useRetiring>;

/** Lives in the picker, not in its list: a removal goes on while the list is closed. */
export function useRetiring(onRetire: ((id: string) => Promise<void>) | undefined) {
  const [confirming, setConfirming] = useState<string | null>(null);
  const [removing, setRemoving] = useState<string | null>(null);
  const { error, attempt, clearError } = useAttempt();
  const ask = (id: string | null) => {
    clearError();
    setConfirming(id);
  };
  const remove = async (id: string) => {
    if (!onRetire) return;
    setRemoving(id);
    if (await attempt(() => onRetire(id))) setConfirming(null);
    setRemoving(null);
  };
  return { confirming, removing, error, ask, remove, reset: () => ask(null) };
}

export interface CloudOnlyPlatformsProps {
  platforms: CloudOnlyPlatform[];
  isBusy: boolean;
  retiring: Retiring;
}

export function CloudOnlyPlatforms({ platforms, isBusy, retiring }: CloudOnlyPlatformsProps) {
  const { confirming, removing, ask, remove } = retiring;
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
