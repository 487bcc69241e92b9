import { onTestFinished } from 'vitest';
import { withCloud } from '../../stand-ins/cloud/cloud.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';

/** A control plane with its cloud, without any project yet. It stops after the test. */
export async function freshCloud(): Promise<CloudServer> {
  const cloud = withCloud();
  await cloud.plane.start();
  onTestFinished(() => cloud.plane.stop());
  return cloud;
}
