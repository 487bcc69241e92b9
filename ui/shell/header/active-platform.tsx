import { useAgentRunning } from '../../agent/run.ts';
import { useStore } from '../../store/store.ts';
import { requestPanel } from '../../studio/panel-request.ts';
import { isSettingUp, platformJob, setUpPlatform } from '../../workspace/platform-job.ts';
import { changePlatform, platforms } from '../../workspace/platforms.ts';
import { PlatformPicker } from '../pickers/platform-picker.tsx';

const createPlatform = async (id: string, customElementPrefix?: string) => {
  await setUpPlatform(id, customElementPrefix);
  // The job's log is all that shows of the work.
  requestPanel('agent');
};

/** The platform whose components the studio shows, where the project has several or the one isn't set up. */
export function ActivePlatform() {
  const active = useStore(platforms, (now) => now.active);
  const enabled = useStore(platforms, (now) => now.enabled);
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
      isBusy={hasJob || isAgentRunning}
    />
  );
}
