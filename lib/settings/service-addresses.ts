import { BUILT_IN_CONTROL_PLANE_URL, BUILT_IN_HOSTED_AI_URL, type Settings } from '../../common/account/settings.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { withoutTrailingSlashes } from '../../common/text/web-addresses.ts';

/**
 * The trimmed value of an environment variable, else of its twin, else the fallback. The twin is the name
 * under which the interface's build gets the same address, so that one setting serves both halves.
 */
export function endpointEnv(name: string, twin: string, fallback: string): string {
  return process.env[name]?.trim() || process.env[twin]?.trim() || fallback;
}

export const CORVALEN_CONTROL_PLANE_URL = endpointEnv(
  'CORVALEN_CONTROL_PLANE_URL',
  'VITE_CORVALEN_CONTROL_PLANE_URL',
  BUILT_IN_CONTROL_PLANE_URL,
);

export const CORVALEN_HOSTED_BASE_URL = endpointEnv(
  'CORVALEN_HOSTED_BASE_URL',
  'VITE_CORVALEN_HOSTED_BASE_URL',
  BUILT_IN_HOSTED_AI_URL,
);

/** The control plane in use, ready for a path to be appended. */
export function controlPlaneAddress(settings: Settings): string {
  return withoutTrailingSlashes(filledText(settings.controlPlaneUrl) ?? CORVALEN_CONTROL_PLANE_URL);
}
