/*
 * Takes a project's change requests from opening to merging or closing. A request holds only the
 * names of its two branches, so its diff and its merge are worked out from what the branches hold
 * at that moment, not at its creation. An approval comes from outside these routes, by a change of
 * the stored `status`, which the merge then reads.
 */
import { filled, flag, optional, text } from '../../common/contract/shapes.ts';
import type { Answer } from '../stand-in-server.ts';
import { conflictRecords } from './branches.ts';
import { branchOf, type CloudChangeRequest, type CloudProject } from './cloud-project.ts';
import { type CloudRequest, type CloudServer, exactly, refusal } from './cloud-server.ts';
import { bring, differenceOf } from './merges.ts';

/** Nobody reviews here: a test approves a request by its `status`. */
export function serveChangeRequests(cloud: CloudServer): void {
  const dated = () => new Date(cloud.now()).toISOString();

  cloud.onProject('GET /change-requests', ({ project }) => ({ body: { change_requests: project.changeRequests } }));

  cloud.onProject('POST /change-requests', ({ project, body, author }) => {
    const sent = exactly<{
      source: string;
      title: string;
      description?: string | undefined;
      allow_empty?: boolean | undefined;
    }>(body, { source: filled, title: filled, description: optional(text), allow_empty: optional(flag) });
    const source = project.branches.get(sent.source);
    if (!source) return refusal(404, 'branch_not_found', `This project has no branch “${sent.source}”.`);
    // A branch without a base has nowhere to go, and a merged or closed one is finished.
    if (source.base === null || source.status !== 'open') {
      return refusal(422, 'invalid_source', `“${sent.source}” can’t be added to another branch.`);
    }
    const { units, tokenOps, texts } = differenceOf(source, branchOf(project, source.base));
    // Changed texts count as changes here, though the diff below lists only components and tokens.
    if (!sent.allow_empty && units.length + tokenOps.length + texts.length === 0) {
      return refusal(422, 'no_changes', `“${sent.source}” has no changes that “${source.base}” lacks.`);
    }
    // Ids follow the length of the list: with two requests there, the next is 3. They stay unique
    // as long as none is taken out.
    const request: CloudChangeRequest = {
      id: project.changeRequests.length + 1,
      title: sent.title,
      description: sent.description ?? '',
      status: 'open',
      source: source.name,
      target: source.base,
      author,
      created_at: dated(),
      merged_at: null,
    };
    project.changeRequests.unshift(request);
    return { status: 201, body: { change_request: request } };
  });

  cloud.onProject('GET /change-requests/:id', (request) =>
    withRequest(request, ({ source, target }, project) => {
      const { units, tokenOps } = differenceOf(branchOf(project, source), branchOf(project, target));
      // `to` is the target's version, absent where the target lacks the unit. A unit at version 3
      // that the target lacks gives `added` with 3 and 0.
      const components = units.map(({ name, platform, from, to }) => ({
        name,
        platform,
        kind: to ? 'changed' : 'added',
        source_version: from.version,
        target_version: to?.version ?? 0,
      }));
      return { body: { diff: { components, tokens: tokenOps.map(({ op }) => op) } } };
    }),
  );

  cloud.onProject('POST /change-requests/:id/merge', (request) =>
    withRequest(request, (changeRequest, project) => {
      const [source, target] = [changeRequest.source, changeRequest.target].map((name) => branchOf(project, name));
      // `branchOf` has thrown already for an unknown name; this check only tells the type checker
      // that both are there.
      if (!source || !target) throw new Error('A change request joins two branches.');
      if (['merged', 'closed'].includes(changeRequest.status)) {
        return refusal(409, 'not_open', `This change request is ${changeRequest.status}.`);
      }
      if (target.requiresReview && changeRequest.status !== 'approved') {
        return refusal(403, 'approval_required', 'A teammate has to approve this change request first.');
      }
      // Worked out once, so that `bring` gets the same difference that was searched for conflicts.
      const difference = differenceOf(source, target);
      const conflicts = conflictRecords(difference, 'from');
      if (conflicts.length > 0) {
        const message = 'Both branches have changed the same components.';
        return { status: 409, body: { error: 'merge_conflicts', message, conflicts } };
      }
      bring(project, source, target, difference, `Merged ${source.name}`);
      // Set only after `bring` has returned, so an error there leaves the request as it was. From
      // here on the source takes no pushes and no new change request.
      source.status = 'merged';
      Object.assign(changeRequest, { status: 'merged', merged_at: dated() });
      return { body: { change_request: changeRequest } };
    }),
  );

  cloud.onProject('POST /change-requests/:id/close', (request) =>
    withRequest(request, (changeRequest) => {
      changeRequest.status = 'closed';
      return { body: { change_request: changeRequest } };
    }),
  );
}

function withRequest(
  { project, names: [id] }: CloudRequest,
  answer: (request: CloudChangeRequest, project: CloudProject) => Answer,
): Answer {
  // The id in the path is text, so the ids are compared as text: `1` is found, `01` isn't.
  const request = project.changeRequests.find((candidate) => String(candidate.id) === id);
  return request ? answer(request, project) : refusal(404, 'change_request_not_found', 'There is no such request.');
}
