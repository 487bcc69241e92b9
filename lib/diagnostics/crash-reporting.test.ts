import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { crashReportAddress, crashReportItems, crashReportServer } from '../../stand-ins/diagnostics.ts';
import type { StandInServer } from '../../stand-ins/stand-in-server.ts';

/**
 * A new server for each test, so that its list starts empty.
 */
let server: StandInServer;
beforeEach(async () => {
  server = await crashReportServer().start();
});
afterEach(() => server.stop());

/** Runs a program that has the reporter at hand and waits for its end. */
async function run(program: string, env: NodeJS.ProcessEnv = {}): Promise<void> {
  // As JSON the path becomes a quoted string in the program's source, with the backslashes of
  // Windows escaped.
  const module = (path: string) => JSON.stringify(join(import.meta.dirname, path));
  // The empty handler keeps Node from ending the process at an unhandled rejection, so the program
  // gets to its later steps.
  const source = `
    const reporter = await import(${module('crash-reporting.ts')});
    (await import(${module('../process/network.ts')})).followProxyOf(process.env);
    const release = { version: '1.2.3', isPackaged: true };
    process.on('unhandledRejection', () => {});
    ${program}`;
  // The test's own variables come last and can replace the server's address.
  const child = spawn(process.execPath, ['--input-type=module', '--eval', source], {
    env: { ...process.env, CORVALEN_SENTRY_DSN: crashReportAddress(server), ...env },
    stdio: 'ignore',
  });
  // The exit code is not looked at, as some programs end with an uncaught error on purpose.
  await once(child, 'exit');
}

test('failures arrive without what they say about the user', async () => {
  // The second stack has 64,000 characters, well beyond the 12,000 that are kept. The bare string
  // is no record and is ignored. The throw comes last because it ends the process.
  await run(`
    await reporter.configureCrashReporting(true, release);
    const error = new RangeError('no such file: /home/alice/acme/tokens.json');
    error.stack = error.stack.replace(/eval\\S+/, 'file:///home/alice/acme/build.js:3:4');
    Promise.reject(error);
    await reporter.captureRendererError({ stack: 'Error: alice\\n' + '    at f (/home/alice/x.js:1:1)\\n'.repeat(2000) });
    await reporter.captureRendererError('alice');
    setTimeout(() => { throw new DOMException('alice'); }, 50);
  `);
  expect(JSON.stringify(server.received)).not.toMatch(/alice|acme|home/);
  const reports = crashReportItems(server).map(({ type, payload: { release, environment, tags, exception } }) => {
    expect([type, release, environment]).toEqual(['event', 'corvalen@1.2.3', 'production']);
    return `${(tags as { process: string }).process}: ${(exception as { values: { type: string }[] }).values[0]?.type}`;
  });
  // Sorted, as the order of arrival isn't fixed. The DOMException leaves as "Error", because its
  // type is not among the known ones.
  expect(reports.sort()).toEqual(['main: Error', 'main: RangeError', 'renderer: Error']);
});

test('nothing is sent while the user does not allow it, not even that something was kept back', async () => {
  // The client starts at the first call even though reporting is off. So the rejection and the
  // late throw do reach it, and the check in its transport has to hold them back.
  await run(`
    await reporter.configureCrashReporting(false, release);
    await reporter.captureRendererCrash('oom');
    Promise.reject(new Error('x'));
    await reporter.configureCrashReporting(true, release);
    await reporter.configureCrashReporting(false, release);
    setTimeout(() => { throw new Error('y'); }, 50);
  `);
  // The raw list is compared, so a client's report about dropped events would fail this too.
  expect(server.received).toEqual([]);
});

test('reports go over the company’s proxy, as everything else does', async () => {
  const address = new URL(crashReportAddress(server));
  // Taken before the host is changed below. The new host is a reserved name that leads nowhere, so
  // a report can arrive through the proxy only.
  const HTTP_PROXY = address.host;
  address.host = 'reports.test:80';
  await run(
    `await reporter.configureCrashReporting(true, release);
    await reporter.captureRendererCrash('oom');`,
    { HTTP_PROXY, CORVALEN_SENTRY_DSN: address.href },
  );
  expect(crashReportItems(server)).toHaveLength(1);
});
