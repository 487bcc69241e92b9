import { resolve } from 'node:path';
import type { Event, Exception, StackFrame } from '@sentry/node';

const OMITTED_MESSAGE = 'Application error (message omitted for privacy)';

/** A type beyond these could be named after anything. */
const KNOWN_TYPES = [
  'Error',
  'TypeError',
  'RangeError',
  'ReferenceError',
  'SyntaxError',
  'UnhandledRejection',
  'RendererCrash',
];

const APPLICATION_ROOT = resolve(import.meta.dirname, '..', '..').replaceAll('\\', '/');
const SERVICE_FILE = /^(common|desktop|ipc-handlers|lib|main)\/[\w./-]+$/;
/** The interface's built files lie side by side. Below another folder named "assets" a path is the user's. */
const INTERFACE_FILE = /(?<![^/])assets\/[\w.-]+$/;

/** What of an error may leave the machine: its type and the places in our own code that it passed. */
export function scrubErrorEvent(event: Event): Event {
  const { event_id, timestamp, platform, level, release, environment, exception, tags } = event;
  return {
    event_id,
    timestamp,
    platform,
    level,
    release,
    environment,
    exception: { values: exception?.values?.map(scrubException) ?? [] },
    tags: { process: tags?.process === 'renderer' ? 'renderer' : 'main' },
  };
}

function scrubException({ type, mechanism, stacktrace }: Exception): Exception {
  return {
    type: type && KNOWN_TYPES.includes(type) ? type : 'Error',
    value: OMITTED_MESSAGE,
    ...(mechanism && { mechanism: { type: mechanism.type, handled: mechanism.handled } }),
    ...(stacktrace && { stacktrace: { frames: stacktrace.frames?.map(scrubFrame) } }),
  };
}

function scrubFrame({ filename, function: name, lineno, colno, in_app }: StackFrame): StackFrame {
  return {
    filename: filename === undefined ? undefined : publicName(filename),
    function: name?.replace(/[^\w.$<> ]/g, '').slice(0, 120),
    lineno,
    colno,
    in_app,
  };
}

function publicName(filename: string): string {
  const path = filename.replaceAll('\\', '/').replace(/[?#].*$/s, '');
  const [, own = ''] = path.split(`${APPLICATION_ROOT}/`);
  const kept = SERVICE_FILE.test(own) ? own : INTERFACE_FILE.exec(path)?.[0];
  return kept ? `app:///${kept}` : path.slice(path.lastIndexOf('/') + 1).replace(/[^\w.-]/g, '');
}
