import { StandInServer } from './stand-in-server.ts';

/** The control plane's account side: one user, in two teams. */
export function controlPlane(): StandInServer {
  return new StandInServer();
}
