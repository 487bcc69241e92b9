import { useAgentRunning } from '../../agent/run.ts';
import { retirePlatform } from '../../bridge/sync.ts';
import { useStore } from '../../store/store.ts';
import { requestPanel } from '../../studio/panel-request.ts';
import { setUpOrOffer } from '../../workspace/library-offer.ts';
import { isSettingUp, platformJob } from '../../workspace/platform-job.ts';
import { changePlatform, cloudOnlyPlatforms, loadRemotePlatforms, platforms } from '../../workspace/platforms.ts';
import { PlatformPicker } from '../pickers/platform-picker.tsx';

const createPlatform = async (id: string, customElementPrefix?: string) => {
  // The job's log is all that shows of the work.
  if (await setUpOrOffer(id, customElementPrefix)) requestPanel('agent');
};

const takeOffCloud = async (id: string) => {
  await retirePlatform(id);
  await loadRemotePlatforms();
};

/** The platform whose components the studio shows, where the project has several or the one isn't set up. */
export function ActivePlatform() {
  const known = useStore(platforms, (now) => now);
  const { active, enabled } = known;
  const hasJob = useStore(platformJob, isSettingUp);
  // The agent writes into the active platform's library.
  const isAgentRunning = useAgentRunning();
  const isReady = enabled.every(({ id, initialized }) => id !== active || initialized);
  if (enabled.length < 2 && isReady) return null;
  return (
    <PlatformPicker
      activeId={active}
      platforms={enabled}
      onSwitch={changePlatform}
      onCreate={createPlatform}
      cloudOnly={cloudOnlyPlatforms(known)}
      onRetire={takeOffCloud}
      onOpen={loadRemotePlatforms}
      isBusy={hasJob || isAgentRunning}
    />
  );
}
