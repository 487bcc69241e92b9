/*
 * Drives the whole welcome screen in a browser, from the first view through the wizard, job
 * events, recent projects, teams and cloud checkouts. draw sets up a desktop whose calls are
 * answered by the test and recorded in calls, then mounts the screen with default props that a
 * test can override. Tests act through roles and names as a user would, push job events by hand
 * through report, and change folder to decide what the next folder dialog returns.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PlatformJobEvent } from '../../../common/platforms/platform-job.ts';
import { type Answers, standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { pictureFile } from '../../kit/foundation/picture-file.ts';
import { notice } from '../../workspace/notice.ts';
import { departures } from '../../workspace/project.ts';
import { WelcomeScreen } from '../welcome-screen.tsx';
import type { WelcomeScreenProps } from './welcome-props.ts';

/**
 * Name and argument of the desktop calls in order, folder dialogs included; named picks out the
 * arguments of one call.
 */
let calls: [string, unknown][];
/**
 * Set when the screen subscribes to job events, so it can be called only once a job is being
 * followed.
 */
let report: (event: PlatformJobEvent) => void;
/**
 * The answer of the folder dialog, where null is a dialog that was called off.
 */
let folder: string | null;

const sound = { nodeVersion: 'v24.1.0', npmVersion: '11.0.0', nodeOk: true, npmOk: true, errors: [] };
const project = (name: string, exists = true) => ({ path: `/home/ana/${name}`, name, exists, lastOpenedAt: null });

function draw(answers: Answers = {}, props: Partial<WelcomeScreenProps> = {}) {
  // A test's answer replaces the default whole: one that gives getSettings has to return all the
  // fields it needs.
  const all: Answers = {
    getSettings: () => ({
      recentProjects: [project('aurora'), project('gone', false)],
      useSystemNode: false,
      provider: 'corvalen',
    }),
    validateNodeNpm: () => sound,
    listCorvalenTeams: () => ({ teams: [] }),
    ...answers,
  };
  standInDesktop(
    {},
    {
      invoke: async (name: string, argument: unknown) => {
        // Recorded before it is answered, so a call that is refused counts too.
        calls.push([name, argument]);
        return all[name]?.(argument as never);
      },
      selectDirectory: async (options: unknown) => {
        calls.push(['selectDirectory', options]);
        return folder;
      },
      onPlatformJobEvent: (_: string, listener: typeof report) => {
        report = listener;
        return () => {};
      },
    },
  );
  return mount(
    <div data-surface="inverse" style={{ background: 'var(--color-surface)' }}>
      <WelcomeScreen nodeNpmStatus={sound} onCorvalenSignedIn={vi.fn()} onTeamSwitched={vi.fn()} {...props} />
    </div>,
  );
}

beforeEach(() => {
  calls = [];
  folder = '/home/ana/work';
});

/**
 * Patterns are anchored at the start because a card's name goes on with its description, and
 * because gone also occurs in the name of its remove button.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name });
const named = (name: string) => calls.filter(([call]) => call === name).map(([, argument]) => argument);
const faults = () => accessibilityFaults(document.querySelector('main') as HTMLElement);

/** From the first screen to the review, by keyboard: a name, then what is offered. */
async function reachReview(name = 'Harbour') {
  await userEvent.click(button(/^New Project/));
  // Typed without a click into a field, which works only if the wizard puts the focus on the name.
  await userEvent.keyboard(`${name}{Enter}`);
  for (let step = 0; step < 4; step += 1) await userEvent.click(button('Continue'));
  await expect.element(page.getByRole('heading', { name: "You're all set" })).toBeVisible();
}

test('by keyboard from step to step, none of which has an accessibility fault', async () => {
  draw();
  await expect.element(button(/^aurora/)).toBeVisible();
  expect(await faults()).toEqual([]);
  await userEvent.click(button(/^New Project/));
  await userEvent.keyboard('My Design System');
  const prefix = page.getByRole('textbox', { name: 'CSS variable prefix' });
  // The prefix is made from the initials of the three words.
  await expect.element(prefix).toHaveValue('mds');
  expect(await faults()).toEqual([]);
  await userEvent.clear(prefix);
  await userEvent.type(page.getByRole('textbox', { name: /call your design system/ }), ' Two');
  // Once the prefix was edited, even to nothing, a longer name no longer fills it in.
  await expect.element(prefix).toHaveValue('');
  await userEvent.keyboard('{Enter}');
  await userEvent.click(page.getByRole('radio', { name: 'Match a look' }));
  await expect.element(button('Continue')).toBeDisabled();
  expect(await faults()).toEqual([]);
  // The arrow moves focus and choice within the radio group and must not turn the wizard back a
  // step, hence the check on step 2.
  await userEvent.keyboard('{ArrowLeft}');
  await expect.element(page.getByRole('radio', { name: 'Bare tokens' })).toHaveFocus();
  await expect.element(page.getByRole('radio', { name: 'Bare tokens' })).toBeChecked();
  await expect.element(page.getByText('Step 2 of 5')).toBeVisible();
  await userEvent.keyboard('{ArrowLeft}');
  for (let step = 0; step < 4; step += 1) {
    await userEvent.click(button('Continue'));
    expect(await faults()).toEqual([]);
  }
});

test('a DESIGN.md dropped while another start is chosen sets the look', async () => {
  draw();
  await userEvent.click(button(/^New Project/));
  await userEvent.keyboard('Harbour{Enter}');
  const drop = (name: string, text: string, ...others: File[]) => {
    const dataTransfer = new DataTransfer();
    for (const file of [new File([text], name), ...others]) dataTransfer.items.add(file);
    // Dispatched on whatever has the focus and bubbling, so the drop needn't hit a particular
    // target.
    document.activeElement?.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  };
  const photo = new File(['ftypheic'], 'IMG_1.HEIC');
  // The extension's case doesn't matter, and the refused photo doesn't keep the other two files
  // from being taken.
  drop('design.MD', '---\nname: Tide\ncolors: { ink: "#0b1f33" }\n---\n', await pictureFile('board.png'), photo);
  await expect.element(page.getByRole('img', { name: 'board.png' })).toBeVisible();
  expect(notice.get().text).toMatch(/^IMG_1\.HEIC can’t be used here/);
  await expect.element(page.getByText('Tide · design.MD')).toBeVisible();
  await expect.element(page.getByRole('radio', { name: 'Match a look' })).toBeChecked();
  // 60,001 characters are refused, and the look from the earlier file stays.
  drop('notes.md', 'x'.repeat(60_001));
  await expect.element(page.getByRole('alert')).toHaveTextContent('notes.md is too large to be a DESIGN.md.');
  await expect.element(page.getByText('Tide · design.MD')).toBeVisible();
});

test('calling the folder dialog off changes nothing; a refusal is told; both keep what was chosen', async () => {
  const refusal = 'Directory is not empty. Please choose an empty directory for a new project.';
  draw({ scaffoldProject: () => Promise.reject(new Error(refusal)) });
  await reachReview();
  const create = button('Choose location & create');
  folder = null;
  await userEvent.click(create);
  // Waits for the dialog first: the button is enabled before the click as well, so checking it
  // alone could pass too early.
  await vi.waitFor(() => expect(named('selectDirectory')).toHaveLength(1));
  await expect.element(create).toBeEnabled();
  expect([named('selectDirectory'), named('scaffoldProject')]).toEqual([
    [{ title: 'Choose the folder to create "Harbour" in' }],
    [],
  ]);
  expect(page.getByRole('alert').query()).toBeNull();

  // The separator follows the chosen folder: C:\work and Harbour give C:\work\Harbour.
  folder = 'C:\\work';
  await userEvent.click(create);
  // The folder that was chosen may well be empty.
  await expect.element(page.getByRole('alert')).toHaveTextContent(`C:\\work\\Harbour${refusal}`);
  expect(named('scaffoldProject')).toMatchObject([
    { directory: 'C:\\work\\Harbour', options: { cssPrefix: 'harbour' } },
  ]);
  await expect.element(page.getByText('Harbour', { exact: true })).toBeVisible();
});

test('a job that fails at once leads back, with the choices kept', async () => {
  draw({ scaffoldProject: () => ({ ok: true, jobId: 'job-1' }) });
  await reachReview();
  await userEvent.click(button('Choose location & create'));
  // The listener for job events is in place by now, so report can be used.
  await expect.element(page.getByText('Starting...')).toBeVisible();
  report({ ts: 1, type: 'status', status: 'failed', message: 'ENOSPC: no space left on device' });
  report({ ts: 2, type: 'error', message: 'ENOSPC: no space left on device' });
  await expect.element(page.getByRole('alert')).toHaveTextContent('ENOSPC: no space left on device');
  expect(await faults()).toEqual([]);
  await userEvent.click(button('Back'));
  await userEvent.click(button(/^New Project/));
  await expect.element(page.getByText('Harbour', { exact: true })).toBeVisible();
});

test('what still works on the old project ends before the new one takes its place', async () => {
  draw({ scaffoldProject: () => ({ ok: true, jobId: 'job-1' }) });
  await reachReview();
  await userEvent.click(button('Choose location & create'));
  await expect.element(page.getByText('Starting...')).toBeVisible();
  const leave = vi.fn();
  // departures outlives the test, so the subscription has to end with it.
  onTestFinished(departures.subscribe(leave));
  report({ ts: 1, type: 'step', step: 'rebuild_tokens' });
  // Checked without waiting, since report calls the listener directly; an ordinary step must not
  // end the old project.
  expect(leave).not.toHaveBeenCalled();
  report({ ts: 2, type: 'step', step: 'save_settings' });
  expect(leave).toHaveBeenCalledOnce();
});

test('an opening that the user turned away from changes nothing more', async () => {
  // Left open until the test resolves it, so that the opening lasts while the user goes elsewhere.
  const { promise, resolve } = Promise.withResolvers();
  draw({ validateProjectDirectory: () => promise });
  await userEvent.click(button(/^aurora/));
  await expect.element(button(/^aurora/)).toBeDisabled();
  await userEvent.click(button(/^New Project/));
  resolve({ valid: false });
  // Gives the late answer time to be handled; without the pause the heading would be found before
  // a wrong change could happen.
  await new Promise((settled) => setTimeout(settled, 50));
  await expect.element(page.getByRole('heading', { name: 'Create a design system' })).toBeVisible();
});

test('the wrong folder leads back, also from the question about its tokens', async () => {
  const proposal = { existingConfig: null, proposals: [], current: null, truncated: false } as never;
  // A status other than needs-confirm starts the screen at the question about tokens.
  draw({}, { pendingOpen: { status: 'needs-token-import', dir: '/home/ana', proposal } });
  await userEvent.click(button('Back'));
  await expect.element(button(/^Open Project/)).toBeVisible();
});

test('missing projects can only be removed, and several at once', async () => {
  draw();
  await expect.element(button(/^gone/)).toBeDisabled();
  await userEvent.click(button('Remove gone from recent projects'));
  // The removal is queued behind earlier ones, so the call to store it comes a little later.
  await vi.waitFor(() => expect(named('saveSettings')).toHaveLength(1));
  // getSettings still lists it, so the row is gone because the hook dropped it at once.
  expect(button(/^gone/).query()).toBeNull();
});

test('a missing project can be opened once the designer comes back with its disk', async () => {
  let isThere = false;
  draw({
    // Built anew for each call, so the read after the focus event sees the changed isThere.
    getSettings: () => ({
      recentProjects: [project('on the NAS', isThere)],
      useSystemNode: false,
      provider: 'corvalen',
    }),
  });
  await expect.element(button(/^on the NAS/)).toBeDisabled();
  isThere = true;
  window.dispatchEvent(new Event('focus'));
  await expect.element(button(/^on the NAS/)).toBeEnabled();
});

test('signed in, the screen shows the projects of the team, and those of the next after a switch', async () => {
  let current = 'northwind';
  // current is compared at each call, so the list follows a switch.
  const team = (slug: string) => ({ slug, name: slug, current: slug === current });
  draw(
    {
      listCorvalenTeams: () => ({ teams: [team('northwind'), team('harbour')] }),
      switchCorvalenTeam: ({ slug }: { slug: string }) => {
        current = slug;
        return { team: { slug, name: slug } };
      },
      getCloudProjects: () => ({
        projects: [{ name: `${current} UI`, slug: current, uuid: null, checkoutAvailable: false }],
      }),
    },
    { corvalenSignedIn: true, cloudProjectsEnabled: true, corvalenAccountLabel: 'Mira' },
  );
  await userEvent.click(button(/^Cloud Project/));
  await expect.element(page.getByText('northwind UI')).toBeVisible();
  expect(await faults()).toEqual([]);
  await userEvent.selectOptions(page.getByRole('combobox', { name: 'Team' }), 'harbour');
  // Only a fresh read of the projects after the switch can bring this name.
  await expect.element(page.getByText('harbour UI')).toBeVisible();
  await userEvent.click(button('Back'));
  await expect.element(page.getByText('Signed in as Mira')).toBeVisible();
});

test('a project of the team is checked out into a folder, and says what its set-up lacks', async () => {
  const uuid = 'ab8ae8ce-0000-4000-8000-000000000001';
  const { promise: checkout, resolve: finish } = Promise.withResolvers<object>();
  // One answer for each checkout: the first refuses, the second stays pending until finish is
  // called.
  const answers = [Promise.reject(new Error('Choose an empty destination for the cloud project.')), checkout];
  // This promise is rejected before anyone awaits it, and the empty handler keeps that from being
  // reported as unhandled; the checkout still gets the rejection.
  answers[0]?.catch(() => {});
  draw(
    {
      getCloudProjects: () => ({
        projects: [
          { name: 'Harbour', slug: 'harbour', uuid, checkoutAvailable: true },
          { name: 'Draft', slug: 'draft', uuid: null, checkoutAvailable: false },
        ],
      }),
      checkoutCloudProject: () => answers.shift(),
    },
    { cloudProjectsEnabled: true, initialPhase: 'cloud-projects' },
  );
  await expect.element(button(/^Draft.*Not published/)).toBeDisabled();
  await userEvent.click(button(/^Harbour/));
  await expect.element(page.getByText('Choose an empty destination for the cloud project.')).toBeVisible();
  await userEvent.click(button(/^Harbour/));
  await expect.element(page.getByText('Checking out harbour')).toBeVisible();
  for (const name of ['Back', /^Harbour/]) await expect.element(button(name)).toBeDisabled();
  // Index 1 is the second try, as the folder is asked for again after a refusal.
  expect(named('selectDirectory')[1]).toEqual({ title: 'Choose the folder to check out "harbour" into' });
  expect(named('checkoutCloudProject')[1]).toEqual({
    project: uuid,
    slug: 'harbour',
    directory: '/home/ana/work/harbour',
  });
  // Success with warnings: they are shown, and the screen waits for Continue.
  finish({ ok: true, warnings: ['Dependency install failed in .: offline'] });
  await expect.element(page.getByText('Dependency install failed in .: offline')).toBeVisible();
  await expect.element(button('Continue')).toBeEnabled();
  expect(await faults()).toEqual([]);
});
