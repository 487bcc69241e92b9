/*
 * Carries out the git actions that the model can name, one function for each in a table. The tool
 * looks up the action and hands it the remaining input and the context; the work itself is done by
 * the services, and the functions turn the results into text. Actions that reach a remote first go
 * through `ask` and stop at its refusal. Those that change something tell `onGitChanged`, mostly
 * by way of `changed`, so that listeners can refresh.
 */
import { permissionFor } from './permission.ts';
import type { ScriptPermissionRequest } from './questions.ts';
import { refused, type ToolContext, type ToolOutcome, tool } from './tool.ts';
import { flag, oneOf, optional, text } from './tool-input.ts';

/**
 * All fields are optional because one input serves every action. Each action checks the ones that
 * it needs.
 */
interface GitInput {
  message?: string;
  branch?: string;
  title?: string;
  body?: string;
  draft?: boolean;
}
type Action = (input: GitInput, context: ToolContext) => Promise<string | ToolOutcome>;

const actions: Record<string, Action> = {
  async status(_, { services }) {
    const { available, initialized, branch, dirty, changedFiles } = await services.gitStatus();
    if (!available) return 'Git is not installed on this system.';
    if (!initialized) return 'Git is available but no repository has been initialized for this project.';
    // The heading appears only with files below it; a clean tree gives just the branch and the
    // status.
    const changes = changedFiles.length > 0 ? ['Changed files:', ...changedFiles.map((file) => `  ${file}`)] : [];
    return [`Branch: ${branch}`, `Status: ${dirty ? 'dirty' : 'clean'}`, ...changes].join('\n');
  },
  async commit({ message }, { services, callbacks }) {
    if (!message) return refused('Error: message is required for commit');
    const commit = await services.gitCommit(message, 'leave out');
    // Sent before the outcome is looked at, so a failed commit and one with nothing to commit send
    // it too.
    callbacks.onGitChanged?.();
    if (!commit.ok) return refused(`Git commit failed: ${commit.error || 'unknown error'}`);
    // Success without a sha means that there was nothing to commit.
    return commit.sha ? `Committed: ${commit.sha} — ${commit.message}` : 'Nothing to commit — working tree is clean.';
  },
  async create_branch({ branch }, context) {
    if (!branch) return refused('Error: branch name is required');
    const outcome = await context.services.gitCreateBranch(branch);
    return changed(outcome, context, `Created and switched to branch: ${branch}`, `Failed to create branch ${branch}`);
  },
  async switch_branch({ branch }, context) {
    if (!branch) return refused('Error: branch name is required');
    const outcome = await context.services.gitCheckout(branch);
    return changed(outcome, context, `Switched to branch: ${branch}`, `Failed to switch to ${branch}`);
  },
  async log(_, { services }) {
    const { commits } = await services.gitLog();
    // Seven characters of the sha, the usual short form.
    const lines = commits.map(({ sha, message, date }) => `${sha.slice(0, 7)} ${message} (${date})`);
    return lines.join('\n') || 'No commits yet.';
  },
  async branches(_, { services }) {
    const { branches, current } = await services.gitBranches();
    // Other branches are indented by two spaces to line up with the name after the "* ".
    const lines = branches.map((name) => (name === current ? `* ${name} (current)` : `  ${name}`));
    return lines.join('\n') || 'No branches found.';
  },
  async push(_, context) {
    // What the designer gets to see and decide on. The push itself is made by the service once
    // `ask` has answered null.
    const request = { command: 'git', args: ['push'], summary: 'Push the current Git branch to its remote.' };
    const refusal = await ask('git push', request, context);
    if (refusal) return refusal;
    const outcome = await context.services.gitPush();
    return changed(outcome, context, 'Pushed the current branch to its remote.', 'Git push failed');
  },
  async pull(_, context) {
    const request = {
      command: 'git',
      args: ['pull', '--ff-only'],
      summary: 'Pull the current Git branch from its remote.',
    };
    const refusal = await ask('git pull', request, context);
    if (refusal) return refusal;
    const outcome = await context.services.gitPull();
    return changed(outcome, context, 'Pulled the current branch from its remote.', 'Git pull failed');
  },
  async open_pull_request(input, context) {
    // The values come from the model and may not have the declared types. A title that isn't a
    // string counts as empty, and only a real true makes a draft, not the string "true".
    const title = typeof input.title === 'string' ? input.title.trim() : '';
    const body = typeof input.body === 'string' ? input.body : '';
    const draft = input.draft === true;
    // Checked before the question, so that the designer isn't asked about a request that can't be
    // made.
    if (!title) return refused('Error: title is required for open_pull_request.');
    const request = {
      command: 'gh',
      args: ['pr', 'create', '--title', title, '--body', body, ...(draft ? ['--draft'] : [])],
      summary: 'Push this branch and open a GitHub pull request.',
    };
    const refusal = await ask('creating a pull request', request, context);
    if (refusal) return refusal;
    const outcome = await context.services.gitCreatePullRequest({ title, body, draft });
    // A failed outcome gives the defaults, so no page is opened and `changed` reports the error.
    const { url = '', viaBrowser = false } = outcome.ok ? outcome : {};
    if (viaBrowser) context.services.openAddress(url);
    return changed(
      outcome,
      context,
      viaBrowser
        ? 'The compare page is open in the browser. Finish creating the pull request there.'
        : `Pull request created${url ? `: ${url}` : '.'}`,
      'Could not open pull request',
    );
  },
};

/** Whatever talks to a remote is the designer's decision, each time. Answers why it may not run, or null. */
async function ask(what: string, request: ScriptPermissionRequest, { callbacks }: ToolContext) {
  // An answer of null means go ahead; the callers return anything else to the model unchanged.
  // Having nobody to ask is kept apart from a denial, so the model can tell that no one decided
  // against it.
  switch (await permissionFor(request, callbacks)) {
    case 'nobody to ask':
      return refused(`Error: no permission UI is available for ${what}.`);
    case 'denied':
      return refused('The user declined');
    case 'allowed':
      return null;
  }
}

function changed(
  { ok, error }: { ok: boolean; error?: string },
  { callbacks }: ToolContext,
  success: string,
  failure: string,
): string | ToolOutcome {
  // A failure returns before the notice, so listeners hear only of actions that succeeded.
  if (!ok) return refused(`${failure}: ${error || 'unknown error'}`);
  callbacks.onGitChanged?.();
  return success;
}

export const gitCommand = tool({
  name: 'git_command',
  doing: 'Working with the project’s history…',
  description:
    "Run a git operation on the project's repository: status, commit, create_branch, switch_branch, log, branches, push, pull or open_pull_request. Commit or create a branch only when the user asks for it or it clearly helps, because the studio already commits after each agent run. push, pull and open_pull_request always ask the user first.",
  input: {
    action: oneOf(
      ['status', 'commit', 'create_branch', 'switch_branch', 'log', 'branches', 'push', 'pull', 'open_pull_request'],
      'The operation.',
    ),
    message: optional(text('The commit message. Needed by "commit".')),
    branch: optional(text('The branch name. Needed by "create_branch" and "switch_branch".')),
    title: optional(text('The title of the pull request. Needed by "open_pull_request".')),
    body: optional(text('The description of the pull request. Optional with "open_pull_request".')),
    draft: optional(flag('Open the pull request as a draft. Optional with "open_pull_request".')),
  },
  feature: 'git',
  failure: 'Git error: ',
  run: async ({ action, ...input }, context) => {
    // Looks only at the table's own keys. A plain lookup of a name like "toString" would find the
    // function that every object inherits and call it as an action.
    const act = Object.hasOwn(actions, action) ? actions[action] : undefined;
    return act ? act(input, context) : refused(`Unknown git action: ${action}`);
  },
});
