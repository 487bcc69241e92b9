import { type ControlPlane, controlPlane } from '../control-plane.ts';
import { serveBlobs } from './blobs.ts';
import { serveBranches } from './branches.ts';
import { serveBuildJobs } from './build-jobs.ts';
import { serveChangeRequests } from './change-requests.ts';
import { CloudServer } from './cloud-server.ts';
import { serveComponents } from './components.ts';
import { servePlatforms } from './platforms.ts';
import { serveProjects } from './projects.ts';
import { servePublications } from './publications.ts';
import { serveRealtime } from './realtime.ts';
import { serveReleases } from './releases.ts';
import { serveSnapshots } from './snapshots.ts';
import { serveTexts } from './texts.ts';
import { serveTokenOperations } from './token-operations.ts';

/** Each kind of thing that the cloud keeps has routes of its own. A new one joins by a line here. */
const KINDS = [
  serveProjects,
  serveBlobs,
  servePlatforms,
  serveComponents,
  servePublications,
  serveTokenOperations,
  serveTexts,
  serveReleases,
  serveSnapshots,
  serveBuildJobs,
  serveRealtime,
  serveBranches,
  serveChangeRequests,
];

/** Gives a control plane its cloud. */
export function withCloud(plane: ControlPlane = controlPlane()): CloudServer {
  const cloud = new CloudServer(plane);
  for (const serve of KINDS) serve(cloud);
  return cloud;
}
