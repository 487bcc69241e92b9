/*
 * Serves two whole texts per branch through one pair of read and write routes, which differ only
 * in the text's kind and in the extra field sent with it. A write names the version it was based
 * on and is stored only if that is still the current one.
 */
import {
  anything,
  filled,
  flag,
  listOf,
  nullable,
  number,
  optional,
  record,
  type Shape,
  text,
} from '../../common/contract/shapes.ts';
import type { TextKind } from '../../common/sync/branches.ts';
import type { CloudProject, CloudText } from './cloud-project.ts';
import { type CloudRequest, type CloudServer, exactly, pushRefusal } from './cloud-server.ts';

interface SentLayout {
  cssPrefix: string;
  defaultBrand: string;
  brands?: string[] | undefined;
  layers: { id: string; shared: boolean }[];
  modes?: object | undefined;
}

const layout: Shape<SentLayout> = (value) => {
  const { modes } = exactly<SentLayout>(value, {
    cssPrefix: text,
    defaultBrand: filled,
    brands: optional(listOf(filled)),
    layers: listOf(record({ id: filled, shared: flag })),
    modes: optional(anything()),
  });
  // `exactly` above lets any `modes` through; its own fields are checked here, and only when it
  // was sent.
  if (modes === undefined) return;
  const overlay = record({ id: filled, layer: filled, mode: filled });
  exactly(modes, { selector: filled, mediaQuery: flag, mediaGuard: nullable(filled), overlays: listOf(overlay) });
};

/** `corvalen.yml` and the system guidance: whole texts, each with one version after the other. */
export function serveTexts(cloud: CloudServer): void {
  serveText(cloud, 'config', 'token_layout', layout);
  serveText(cloud, 'guidance', 'summary', nullable(filled));
}

/**
 * `about` names the extra field, which `shape` checks and which is stored beside the text but
 * isn't part of the answers.
 */
function serveText(cloud: CloudServer, kind: TextKind, about: string, shape: Shape<unknown>): void {
  cloud.onBranch(`GET /${kind}`, (request) => ({ body: answerOf(request.project, textOf(request, kind)) }));

  cloud.onBranch(`PUT /${kind}`, (request) => {
    const { project, branch, body } = request;
    const sent = exactly<{ yaml: string; base_version: number; [about: string]: unknown }>(body, {
      yaml: text,
      base_version: number,
      [about]: shape,
    });
    const now = textOf(request, kind);
    const refused = pushRefusal(branch);
    if (refused) return refused;
    // Of two writers who both start from version 4, the first stores version 5; the second is
    // refused and gets version 5 with its text, to start again from.
    if (sent.base_version !== now.version) {
      return { status: 409, body: { error: 'stale_version', ...answerOf(project, now) } };
    }
    // The text is replaced by a new object and not changed in place, because `isAsBefore` in the
    // merges tells a changed text by its identity.
    branch[kind] = { yaml: sent.yaml, version: now.version + 1, about: sent[about] };
    return { body: { version: now.version + 1 } };
  });
}

function textOf({ branch, path }: CloudRequest, kind: TextKind): CloudText {
  if (path.includes('/branches/main/')) throw new Error('The texts of "main" are the project’s own.');
  return branch[kind];
}

const answerOf = ({ id }: CloudProject, { yaml, version }: CloudText) => ({ project_id: id, yaml, version });
