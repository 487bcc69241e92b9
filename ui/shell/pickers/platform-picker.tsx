/*
 * Turns a choice in the header's platform list into a switch, a creation or a question about the
 * prefix. Opening and closing go through `changeOpen`, which drops the prefix form, old errors and
 * the state of a cloud removal. Switching and creating go through `closeAnd`: the list closes, the
 * trigger shows that work is under way, and a failure brings the list back with its message. Cloud
 * removals are kept apart in `useRetiring`, whose error shows in the same place.
 */
import './platform-picker.css';
import { useState } from 'react';
import { normalizeCustomElementPrefix } from '../../../common/platforms/custom-element-prefix.ts';
import type { PlatformSummary } from '../../../common/platforms/platforms.ts';
import { Badge, LinkOrButton } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { lazily } from '../../store/lazily.tsx';
import { HeaderMenu, HeaderMenuError, HeaderMenuSection } from './header-menu.tsx';
import { type CloudOnlyPlatform, useRetiring } from './retiring-platforms.ts';

/**
 * The dynamic import keeps this code apart from the picker's own. It is drawn if `onRetire` is
 * given and at least one platform is in the cloud only.
 */
const CloudOnlyPlatforms = lazily(async () => (await import('./cloud-only-platforms.tsx')).CloudOnlyPlatforms);
const PrefixForm = lazily(async () => (await import('./prefix-form.tsx')).PrefixForm);

export interface PlatformPickerProps {
  activeId: string;
  /** The enabled ones, in the order in which they are offered. */
  platforms: PlatformSummary[];
  /** The failure of a promise that `onSwitch` or `onCreate` answers shows in the list. */
  onSwitch: (id: string) => void | Promise<void>;
  onCreate: (id: string, customElementPrefix?: string) => void | Promise<void>;
  cloudOnly?: CloudOnlyPlatform[];
  onRetire?: (id: string) => Promise<void>;
  onOpen?: () => void;
  isBusy?: boolean;
}

/** Names the platform that the studio works on, and leads to the project's others. */
export function PlatformPicker({
  activeId,
  platforms,
  onSwitch,
  onCreate,
  cloudOnly = [],
  onRetire,
  onOpen,
  isBusy = false,
}: PlatformPickerProps) {
  const [isOpen, setIsOpen] = useState(false);
  /** The platform whose prefix is being asked for. */
  const [toCreate, setToCreate] = useState<PlatformSummary | null>(null);
  const { error: failure, isBusy: isWorking, attempt, clearError } = useAttempt();
  const retiring = useRetiring(onRetire);
  // There is room for one message, and a failed switch or creation comes before a failed removal.
  const error = failure ?? retiring.error;

  // Both errors have to be cleared here, or the list could not close: `frame` holds it open as
  // long as one is left. `onOpen` is told on opening alone, after the old state is gone.
  const changeOpen = (next: boolean) => {
    setIsOpen(next);
    setToCreate(null);
    clearError();
    retiring.reset();
    if (next) onOpen?.();
  };
  // Closing comes first because it clears the error. The other way round, it could wipe out the
  // failure that `attempt` has just reported.
  const closeAnd = (work: () => void | Promise<void>) => {
    changeOpen(false);
    void attempt(work);
  };
  // With 'react' active, React just closes the list, an initialized Vue leads to `onSwitch('vue')`
  // and a new Svelte to `onCreate('svelte')`. Lit with 'ds-' opens the form, and `onCreate` waits
  // for its answer. An empty prefix counts as none.
  const choose = (platform: PlatformSummary) => {
    const { id, initialized, customElementPrefix } = platform;
    if (initialized) return id === activeId ? changeOpen(false) : closeAnd(() => onSwitch(id));
    return customElementPrefix ? setToCreate(platform) : closeAnd(() => onCreate(id));
  };
  // Shared by the form and the list, so the trigger stays the same when one replaces the other. It
  // shows the bare id if the active platform is not among `platforms`.
  const frame = {
    block: 'platform-picker',
    label: 'Platform',
    name: platforms.find(({ id }) => id === activeId)?.name ?? activeId,
    // A failure that comes after the list has closed opens it again.
    isOpen: isOpen || error !== null,
    onOpenChange: changeOpen,
    disabled: isBusy,
    isWorking,
  };
  // `modifier` is also the key of the dropdown in `HeaderMenu`, so going between list and form
  // mounts a new one. Cancelling clears just `toCreate`, which leads back to the open list.
  if (toCreate) {
    return (
      <HeaderMenu {...frame} modifier="form">
        <PrefixForm
          platformName={toCreate.name}
          declaredPrefix={normalizeCustomElementPrefix(toCreate.customElementPrefix ?? '')}
          isBusy={isBusy}
          onCancel={() => setToCreate(null)}
          onCreate={(prefix) => closeAnd(() => onCreate(toCreate.id, prefix))}
        />
      </HeaderMenu>
    );
  }
  return (
    <HeaderMenu {...frame}>
      <HeaderMenuSection label="Platforms">
        {platforms.map((platform) => (
          <PlatformOption
            key={platform.id}
            platform={platform}
            isActive={platform.id === activeId}
            isBusy={isBusy}
            onChoose={() => choose(platform)}
          />
        ))}
      </HeaderMenuSection>
      {onRetire && cloudOnly.length > 0 && (
        <CloudOnlyPlatforms platforms={cloudOnly} isBusy={isBusy} retiring={retiring} />
      )}
      {error && <HeaderMenuError>{error}</HeaderMenuError>}
    </HeaderMenu>
  );
}

interface PlatformOptionProps {
  platform: PlatformSummary;
  isActive: boolean;
  isBusy: boolean;
  onChoose: () => void;
}

function PlatformOption({ platform, isActive, isBusy, onChoose }: PlatformOptionProps) {
  // `initialized` is looked at first, so `awaitingSetup` matters just for a platform that is not
  // ready. With neither set, the badge reads “init”.
  const { name, initialized, awaitingSetup } = platform;
  const explanation = `Your team's ${name} components are already here. Setting up installs its toolchain so you can build and preview them.`;
  return (
    <LinkOrButton
      className={`platform-picker__option ${isActive ? 'platform-picker__option--active' : ''}`.trim()}
      aria-current={isActive || undefined}
      disabled={isBusy}
      onClick={onChoose}
    >
      <span className="platform-picker__name">{name}</span>
      {initialized ? (
        <Badge size="extra-small" variant="success">
          ready
        </Badge>
      ) : awaitingSetup ? (
        <Badge size="extra-small" variant="warning" title={explanation}>
          set up
        </Badge>
      ) : (
        <Badge size="extra-small" title={`This project has no ${name} library yet. Choosing ${name} creates one.`}>
          init
        </Badge>
      )}
    </LinkOrButton>
  );
}
