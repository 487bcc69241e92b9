import http, { type IncomingMessage, type RequestOptions } from 'node:http';
import https from 'node:https';
import { join, resolve } from 'node:path';
import type { Event, NodeOptions } from '@sentry/node';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { scrubErrorEvent } from './error-privacy.ts';

type Client = typeof import('@sentry/node');
type Transport = NonNullable<NodeOptions['transport']>;

/** Written when a release is made; a checkout has none. */
const ADDRESS_FILE = join(resolve(import.meta.dirname, '..', '..'), 'observability.json');
const MAX_STACK_CHARS = 12_000;

export interface RunningRelease {
  version: string;
  isPackaged: boolean;
}

let allowed = false;
let client: Promise<Client | null> | null = null;

/** Holds from the next report on. The client starts once an address is known and stays for the process's life. */
export async function configureCrashReporting(isAllowed: boolean, release: RunningRelease): Promise<void> {
  allowed = isAllowed;
  const address = client ? null : await reportingAddress();
  if (address) client ??= startClient(address, release);
  await client;
}

export async function crashReportingConfigured(): Promise<boolean> {
  return (await reportingAddress()) !== null;
}

/** The page's process ended by itself, for the reason that the desktop gives. */
export async function captureRendererCrash(reason: string): Promise<void> {
  (await clientWhenAllowed())?.captureEvent({
    level: 'fatal',
    exception: {
      values: [{ type: 'RendererCrash', value: reason, mechanism: { type: 'renderer-process-gone', handled: false } }],
    },
    tags: { process: 'renderer' },
  });
}

/** Takes what the page sends, so anything but a record is ignored. */
export async function captureRendererError(report: unknown): Promise<void> {
  if (!isRecord(report)) return;
  const error = new Error('Renderer error');
  if (typeof report.stack === 'string') error.stack = report.stack.slice(0, MAX_STACK_CHARS);
  (await clientWhenAllowed())?.captureException(error, { tags: { process: 'renderer' } });
}

async function clientWhenAllowed(): Promise<Client | null> {
  return allowed ? client : null;
}

async function reportingAddress(): Promise<string | null> {
  const shipped = await readJsonLeniently(ADDRESS_FILE);
  return process.env.CORVALEN_SENTRY_DSN || (isRecord(shipped) ? filledText(shipped.sentryDsn) : null);
}

async function startClient(dsn: string, { version, isPackaged }: RunningRelease): Promise<Client | null> {
  try {
    // Loaded only here: it costs every start a tenth of a second.
    const sentry = await import('@sentry/node');
    sentry.initWithoutDefaultIntegrations({
      dsn,
      release: `corvalen@${version}`,
      environment: isPackaged ? 'production' : 'development',
      tracesSampleRate: 0,
      includeServerName: false,
      sendClientReports: false,
      spotlight: false,
      enableRuntimeChannelInjection: false,
      beforeBreadcrumb: () => null,
      integrations: [
        sentry.eventFiltersIntegration(),
        sentry.functionToStringIntegration(),
        sentry.linkedErrorsIntegration(),
        sentry.dedupeIntegration(),
        sentry.onUncaughtExceptionIntegration(),
        // The application reports them on its console, with and without this client.
        sentry.onUnhandledRejectionIntegration({ mode: 'none' }),
      ],
      transport: (options) => onlyScrubbedEvents(sentry.makeNodeTransport({ ...options, httpModule: asOthersGoOut })),
    });
    return sentry;
  } catch (error) {
    console.error('[diagnostics] error reports are off:', error);
    return null;
  }
}

/** The client's own agent knows some spellings of a proxy's variables only. Without it, the whole process's is taken. */
const asOthersGoOut = {
  request: (options: RequestOptions, onResponse?: (response: IncomingMessage) => void) =>
    (options.protocol === 'https:' ? https : http).request({ ...options, agent: undefined }, onResponse),
};

/**
 * The one way out. The client's own hook before sending is passed by its reports about itself, and doesn't see
 * attachments, sessions or statistics.
 */
function onlyScrubbedEvents(wire: ReturnType<Transport>): ReturnType<Transport> {
  return {
    flush: (timeout) => wire.flush(timeout),
    send: async ([headers, items]) => {
      const events = (items as [{ type: string }, unknown][])
        .filter(([{ type }]) => allowed && type === 'event')
        .map(([header, event]) => [header, scrubErrorEvent(event as Event)]);
      return events.length > 0 ? wire.send([headers, events] as Parameters<typeof wire.send>[0]) : {};
    },
  };
}
