/**
 * A plugin's server of tools, one message a line. It notes its process id in the file PIDS. What else it does is its
 * first argument: "silent" never answers, "broken" ends at once, "stubborn" ignores every request to end,
 * "refusing" answers with an error. The tool "wait" never ends, "data" answers without words.
 */
import { appendFileSync } from 'node:fs';
import { createInterface } from 'node:readline';

const [, , behaviour] = process.argv;
const { PIDS, KEY, SLOW_MS = '0' } = process.env;
if (PIDS) appendFileSync(PIDS, `${process.pid}\n`);
if (behaviour === 'broken') {
  console.error(`The key ${KEY} is not valid`);
  process.exit(3);
}
if (behaviour === 'stubborn') {
  process.on('SIGTERM', () => {});
  setInterval(() => {}, 1000);
}
console.log('Welcome! This line is no message.');

const text = (words: unknown) => ({ content: [{ type: 'text', text: JSON.stringify(words) }] });

interface Params {
  name: string;
  arguments: unknown;
  cursor?: string;
}

const answers: Record<string, (params: Params) => unknown> = {
  initialize: () => ({
    protocolVersion: '2024-11-05',
    capabilities: { tools: {} },
    serverInfo: { name: 'stand-in', version: '1' },
  }),
  // In two pages.
  'tools/list': ({ cursor }) =>
    cursor === 'more'
      ? { tools: [{ name: 'a__b', inputSchema: { type: 'object' } }] }
      : {
          tools: [
            { name: 'echo', description: 'Says it again', inputSchema: { type: 'object', properties: { words: {} } } },
          ],
          nextCursor: 'more',
        },
  'tools/call': ({ name, arguments: input }) => {
    if (name === 'die') process.exit(7);
    if (name === 'data') return { content: [], structuredContent: { free: 3 } };
    return name === 'env' ? text(process.env) : text({ name, input });
  },
};

createInterface({ input: process.stdin }).on('line', async (line) => {
  const { id, method, params = {} } = JSON.parse(line);
  const answer = answers[method];
  if (id === undefined || !answer || behaviour === 'silent' || params.name === 'wait') return;
  if (behaviour === 'refusing') {
    const error = { code: -32000, message: `The key ${KEY} is not valid` };
    process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', id, error })}\n`);
    return;
  }
  if (method === 'initialize') await new Promise((resolve) => setTimeout(resolve, Number(SLOW_MS)));
  process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', id, result: answer(params) })}\n`);
});
