import type { HttpClient } from '../account/control-plane.ts';

const REMEMBERED_MS = 60_000;

interface Refusal {
  until: number;
  text: string;
}

/** By what a branch's addresses begin with. */
const refusals = new Map<string, Refusal>();

/**
 * For passes, which come every few seconds: a branch that has just refused a change, as one that was merged, isn't sent the
 * next ones for a while. They are refused as that one was.
 */
export const sparingClient: HttpClient = {
  async fetch(address, init) {
    const [branch] = /^.*\/branches\/[^/]+\//.exec(address) ?? [];
    if (branch === undefined || (init.method ?? 'GET') === 'GET') return fetch(address, init);
    const known = refusals.get(branch);
    if (known && Date.now() < known.until) return new Response(known.text, { status: 403 });
    const response = await fetch(address, init);
    if (response.status !== 403) refusals.delete(branch);
    else refusals.set(branch, { until: Date.now() + REMEMBERED_MS, text: await response.clone().text() });
    return response;
  },
};

/** For a user who asks for a sync. */
export const forgetRefusals = () => refusals.clear();
