/*
 * Lists, cuts, closes and updates the branches of a project. Handlers that name a branch go
 * through `withBranch`, which answers 404 where there is none; updates also go through `withBase`,
 * which finds the branch it was cut from and works out the difference between the two. The preview
 * and the update itself answer with the same record, built from that difference.
 */
import { filled, optional } from '../../common/contract/shapes.ts';
import type { Answer } from '../stand-in-server.ts';
import { branchOf, type CloudBranch, type CloudProject, cutBranch } from './cloud-project.ts';
import { type CloudServer, exactly, pushRefusal, refusal } from './cloud-server.ts';
import { bring, type Difference, differenceOf, noteStep } from './merges.ts';

/** From the first branch on "main" takes changes only through a review. */
export function serveBranches(cloud: CloudServer): void {
  cloud.onProject('GET /branches', ({ project }) => ({
    body: { branches: [...project.branches.values()].map(branchRecord) },
  }));

  cloud.onProject('POST /branches', ({ project, body }) => {
    const { name, base = 'main' } = exactly<{ name: string; base?: string | undefined }>(body, {
      name: filled,
      base: optional(filled),
    });
    // One to 100 characters, the first a letter or digit. A slash is refused, so `feature/card`
    // fails where `feature-card` passes.
    if (!/^[A-Za-z\d][\w.-]{0,99}$/.test(name)) return refusal(422, 'invalid_name', 'A branch can’t have this name.');
    // Closing a branch leaves it in the map, so its name stays taken.
    if (project.branches.has(name)) {
      return refusal(422, 'branch_exists', `This project already has a branch “${name}”.`);
    }
    const origin = project.branches.get(base);
    if (!origin) return refusal(404, 'branch_not_found', `This project has no branch “${base}”.`);
    const branch = cutBranch(project, name, base);
    noteStep(origin, branch);
    // Runs at each new branch, though after the first it changes nothing.
    Object.assign(branchOf(project, 'main'), { isProtected: true, requiresReview: true });
    return { status: 201, body: { branch: branchRecord(branch) } };
  });

  cloud.onProject('DELETE /branches/:name', ({ project, names: [name = ''] }) =>
    withBranch(project, name, (branch) => {
      // A branch without a base was cut from no other, which marks the default one.
      if (branch.base === null) return refusal(422, 'default_branch', '“main” can’t be closed.');
      branch.status = 'closed';
      return { body: { branch: branchRecord(branch) } };
    }),
  );

  cloud.onProject('GET /branches/:name/update', ({ project, names: [name = ''] }) =>
    withBase(project, name, (_, base, difference) => ({ body: updateRecord(base, difference) })),
  );

  cloud.onProject('POST /branches/:name/update', ({ project, names: [name = ''] }) =>
    withBase(project, name, (branch, base, difference) => {
      // Asked before anything is brought over, so a refused update leaves the branch as it was.
      const refused = pushRefusal(branch);
      if (refused) return refused;
      bring(project, base, branch, difference, `Updated from ${base.name}`);
      // The difference was taken before the merge, so the answer tells what has moved, not what is
      // left.
      return { body: updateRecord(base, difference) };
    }),
  );
}

/** A unit that both branches have changed, seen from the one that is to be added to the other. */
export function conflictRecords(difference: Difference, source: 'from' | 'to') {
  // A unit that the receiving side lacks can't be in conflict, so it is left out.
  return difference.units.flatMap(({ name, platform, from, to, isConflict }) => {
    if (!isConflict || !to) return [];
    // With version 3 on `from` and 5 on `to`, the source `from` reports 3 against the target 5,
    // and `to` reports 5 against 3.
    const [own, target] = source === 'from' ? [from, to] : [to, from];
    return [
      {
        name,
        platform,
        source_version: own.version,
        target_version: target.version,
        target_manifest: target.manifest,
        target_spec_sha: target.specSha,
      },
    ];
  });
}

function branchRecord({ name, status, isProtected, requiresReview, base, createdAt }: CloudBranch) {
  return {
    name,
    status,
    protected: isProtected,
    requires_review: requiresReview,
    accepts_direct_pushes: !isProtected,
    base,
    created_at: createdAt,
  };
}

function updateRecord({ name }: CloudBranch, difference: Difference) {
  // Units in conflict are listed apart from those that move. A unit that is new to the branch
  // counts from version 0.
  const moved = difference.units.filter(({ isConflict }) => !isConflict);
  return {
    base: name,
    components: moved.map(({ name: unit, platform, from, to }) => ({
      name: unit,
      platform,
      from_version: to?.version ?? 0,
      to_version: from.version,
    })),
    tokens: difference.tokenOps.length,
    conflicts: conflictRecords(difference, 'to'),
  };
}

/**
 * A closed branch is found too, since only its presence counts.
 */
function withBranch(project: CloudProject, name: string, answer: (branch: CloudBranch) => Answer): Answer {
  const branch = project.branches.get(name);
  return branch ? answer(branch) : refusal(404, 'branch_not_found', `This project has no branch “${name}”.`);
}

function withBase(
  project: CloudProject,
  name: string,
  answer: (branch: CloudBranch, base: CloudBranch, difference: Difference) => Answer,
): Answer {
  return withBranch(project, name, (branch) => {
    if (branch.base === null) return refusal(422, 'no_base', `“${name}” was cut from no other branch.`);
    const base = branchOf(project, branch.base);
    // The base is the `from` side and the branch the `to` side, so the difference holds what the
    // base would bring. Records for the branch's own view therefore ask for `to`.
    return answer(branch, base, differenceOf(base, branch));
  });
}
