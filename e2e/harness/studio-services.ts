/** The studio's services without its windows, in a process that a test can kill at any moment. */
import { type ChildProcess, execFileSync, fork } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { registerComponentHandlers } from '../../ipc-handlers/components.ts';
import { registerGitHandlers } from '../../ipc-handlers/git.ts';
import { registerGuidanceHandlers } from '../../ipc-handlers/guidance.ts';
import type { Service } from '../../ipc-handlers/serve.ts';
import { signalGroup } from '../../lib/process/children.ts';

const KILLED = 'The studio was killed.';

interface Call {
  id: number;
  operation: string;
  argument: unknown;
}

interface Reply {
  id: number;
  answer?: unknown;
  failure?: string;
}

/**
 * The test's end of the line. Each call gets the next number and leaves its promise in the map
 * under it, and the reply with that number settles it, so replies may come in any order.
 */
export class StudioServices {
  private readonly child: ChildProcess;
  private readonly waiting = new Map<number, PromiseWithResolvers<unknown>>();
  private calls = 0;

  private constructor(child: ChildProcess) {
    this.child = child;
    child.on('message', ({ id, answer, failure }: Reply) => {
      const call = this.waiting.get(id);
      this.waiting.delete(id);
      if (failure === undefined) call?.resolve(answer);
      else call?.reject(new Error(failure));
    });
    // Without this, calls that the dead process can no longer answer would wait forever.
    child.once('exit', () => {
      for (const call of this.waiting.values()) call.reject(new Error(KILLED));
    });
  }

  static async start(env: NodeJS.ProcessEnv) {
    // Forks this very file, which sees at its end that it is the main script and serves. The first
    // message only says that its listener is in place, so it is awaited here, before the
    // constructor starts to read messages as replies.
    const child = fork(import.meta.filename, [], { env, serialization: 'advanced' });
    await once(child, 'message');
    return new StudioServices(child);
  }

  /** Fails as the operation does, and when the studio is killed before it has answered. */
  call<Answer = { ok: boolean }>(operation: string, argument?: object): Promise<Answer> {
    if (!this.child.connected) return Promise.reject(new Error(KILLED));
    const answer = Promise.withResolvers<unknown>();
    const id = ++this.calls;
    this.waiting.set(id, answer);
    this.child.send({ id, operation, argument });
    return answer.promise as Promise<Answer>;
  }

  /**
   * As when the machine loses its power, or with its git commands going on, as when only the studio crashes. Answers how to
   * wait for those.
   */
  async kill(withCommands: boolean): Promise<() => Promise<void>> {
    // Listed before the kill, because orphans get another parent and could no longer be found by
    // this one.
    const commands = this.commands();
    this.child.kill('SIGKILL');
    if (withCommands) for (const command of commands) signalGroup({ pid: command }, 'SIGKILL');
    // An exit that has already been reported isn't reported again, so waiting for it then would
    // never end.
    if (this.child.exitCode === null && this.child.signalCode === null) await once(this.child, 'exit');
    return async () => {
      while (commands.some(isRunning)) await sleep(10);
    };
  }

  /** Each leads a process group of its own. */
  private commands(): number[] {
    const table = execFileSync('ps', ['-A', '-o', 'pid=,ppid='], { encoding: 'utf8' });
    const rows = table
      .trim()
      .split('\n')
      .map((line) => line.trim().split(/\s+/).map(Number));
    return rows.flatMap(([pid, parent]) => (parent === this.child.pid && pid ? [pid] : []));
  }
}

function isRunning(pid: number): boolean {
  try {
    // Signal 0 delivers nothing and only checks that the process can be reached. It throws when
    // there is none.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

function answerCalls(services: readonly Service[]): void {
  const handlers = new Map(services.map(({ operation, handler }) => [operation.name, handler]));
  process.on('message', async ({ id, operation, argument }: Call) => {
    // The handler's failure crosses as its message alone, from which the other end makes a new
    // error. An operation without a handler is answered with undefined.
    const reply = await Promise.resolve(handlers.get(operation)?.(argument)).then(
      (answer): Reply => ({ id, answer }),
      (error: Error): Reply => ({ id, failure: error.message }),
    );
    process.send?.(reply);
  });
  // Ends this process when the test's process goes away, so that it isn't left behind.
  process.on('disconnect', () => process.exit());
  process.send?.('ready');
}

// True only in the forked process. A test that imports the class registers no handlers.
if (process.argv[1] === import.meta.filename) {
  answerCalls([...registerComponentHandlers(), ...registerGitHandlers(), ...registerGuidanceHandlers()]);
}
