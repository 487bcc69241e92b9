import type { Desktop, Service } from '../ipc-handlers/serve.ts';
import { registerSettingsHandlers } from '../ipc-handlers/settings.ts';

/** Every service family, in the order of registration. A new one joins by a line here and one in the contract. */
export const serviceFamilies: ((desktop: Desktop) => Service[])[] = [registerSettingsHandlers];
