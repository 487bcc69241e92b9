import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { Settings, TermsAcceptance } from '../../common/account/settings.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { readSettings, updateSettings, writeSettings } from '../settings/settings-store.ts';
import { controlPlaneAccess, requestControlPlane } from './control-plane.ts';

const SEND_LIMIT_MS = 10_000;
/** How long an acceptance waits to see its record arrive. The record is kept either way. */
const PATIENCE_MS = 2000;

/**
 * Records that the user accepts the terms: here first, since nothing beyond this computer may keep the studio
 * shut, then with the control plane. A record that doesn't get through stays parked for the next start.
 */
export async function acceptTerms(termsVersion: string, appVersion: string): Promise<{ ok: true }> {
  const settings = await readSettings();
  const email = filledText(settings.corvalenUserEmail);
  const acceptance: TermsAcceptance = {
    install_id: await getOrCreateInstallId(settings),
    terms_version: termsVersion,
    accepted_at: new Date().toISOString(),
    app_version: appVersion,
    ...(email && { email }),
  };
  await writeSettings({
    termsAcceptedVersion: termsVersion,
    termsAcceptedAt: acceptance.accepted_at,
    termsAcceptancePendingSync: acceptance,
  });
  await Promise.race([sendParkedAcceptance(), wait(PATIENCE_MS, undefined, { ref: false })]);
  return { ok: true };
}

/** Identifies acceptances given while signed out. Not the id of usage events: the two must not be linked. */
export async function getOrCreateInstallId(settings: Settings): Promise<string> {
  const stored = filledText(settings.installId);
  if (stored) return stored;
  const { installId } = await updateSettings((current) => ({
    installId: filledText(current.installId) ?? randomUUID(),
  }));
  return installId as string;
}

let lastSend: Promise<void> = Promise.resolve();

/** Sends whatever acceptance is parked when its turn comes, one after another. Never fails. */
export function sendParkedAcceptance(): Promise<void> {
  lastSend = lastSend.then(sendParked).catch(() => {});
  return lastSend;
}

async function sendParked(): Promise<void> {
  const settings = await readSettings();
  const parked = settings.termsAcceptancePendingSync;
  if (!isRecord(parked)) return;
  const request = { body: parked, timeLimit: SEND_LIMIT_MS };
  const { ok } = await requestControlPlane(await controlPlaneAccess(settings), '/api/terms-acceptances', request);
  if (!ok) return;
  await updateSettings(({ termsAcceptancePendingSync: current }) =>
    // A newer acceptance may have been parked meanwhile.
    current?.accepted_at === parked.accepted_at ? { termsAcceptancePendingSync: null } : {},
  );
}
