import { useStore } from '../../store/store.ts';
import { page } from '../flows/page.ts';
import { isSettingUp, platformJob, setUpPlatform } from '../flows/platform-job.ts';
import { changePlatform, platforms } from '../flows/platforms.ts';
import { PlatformPicker } from '../pickers/platform-picker.tsx';

/** The platform whose components the studio shows, where the project has several. */
export function ActivePlatform() {
  const isShown = useStore(page, (now) => now.id === 'components');
  const active = useStore(platforms, (now) => now.active);
  const enabled = useStore(platforms, (now) => now.enabled);
  const isBusy = useStore(platformJob, isSettingUp);
  if (!isShown || enabled.length < 2) return null;
  return (
    <PlatformPicker
      activeId={active}
      platforms={enabled}
      onSwitch={changePlatform}
      onCreate={setUpPlatform}
      isBusy={isBusy}
    />
  );
}
