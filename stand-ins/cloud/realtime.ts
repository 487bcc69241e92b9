/*
 * Lets clients subscribe to a project's channel over a WebSocket and sends them an event at each
 * change. A client reads the channel and connection details, opens the socket, has its socket id
 * and channel signed by the auth route, and subscribes with that signature. The `channels` map
 * ties the two ends together: subscribing fills it, and `onChange` reads it.
 */
import { createHmac, randomInt } from 'node:crypto';
import type { WebSocket } from 'ws';
import { filled } from '../../common/contract/shapes.ts';
import { type CloudServer, exactly, refusal } from './cloud-server.ts';

const KEY = 'northwind-key';
const SECRET = 'northwind-secret';
const ACTIVITY_TIMEOUT_S = 120;

/** Tells of every change to a project on a private channel of its own, by the Pusher Channels protocol, version 7. */
export function serveRealtime(cloud: CloudServer): void {
  const channels = new Map<string, Set<WebSocket>>();
  // The signature covers both the socket id and the channel, so it can't be used on another
  // connection or for another channel.
  const sign = (socketId: string, channel: string) =>
    `${KEY}:${createHmac('sha256', SECRET).update(`${socketId}:${channel}`).digest('hex')}`;

  cloud.onProject('GET /realtime', ({ project }) => {
    const { hostname: host, port } = new URL(cloud.address);
    const connection = { key: KEY, host, port: Number(port), scheme: 'http' };
    return { body: { enabled: true, channel: channelOf(project.id), connection } };
  });

  cloud.on('POST /api/broadcasting/auth', (request) =>
    cloud.plane.signedIn(({ slug }) => {
      const { socket_id, channel_name } = exactly<{ socket_id: string; channel_name: string }>(request.body, {
        socket_id: filled,
        channel_name: filled,
      });
      // Clients subscribe under the name with `private-` in front, while `GET /realtime` gives the
      // bare name, so the prefix is added before comparing.
      const isOwn = cloud.projects.some(({ id, team }) => team === slug && channel_name === `private-${channelOf(id)}`);
      if (!isOwn) return refusal(403, 'forbidden', 'This channel belongs to another team.');
      return { body: { auth: sign(socket_id, channel_name) } };
    })(request),
  );

  cloud.plane.onSocket(`/app/${KEY}`, (socket) => {
    const id = `${randomInt(1e9)}.${randomInt(1e9)}`;
    // The protocol carries `data` as a string of JSON inside the JSON message, hence the double
    // encoding. Events about the connection itself have no channel.
    const say = (event: string, data: object, channel?: string) =>
      socket.send(JSON.stringify({ event, data: JSON.stringify(data), ...(channel && { channel }) }));
    say('pusher:connection_established', { socket_id: id, activity_timeout: ACTIVITY_TIMEOUT_S });
    socket.on('message', (text) => {
      const { event, data } = JSON.parse(String(text));
      if (event === 'pusher:ping') say('pusher:pong', {});
      if (event !== 'pusher:subscribe') return;
      const { channel, auth } = data;
      if (auth !== sign(id, channel)) {
        say('pusher:subscription_error', { type: 'AuthError', status: 401 }, channel);
        return;
      }
      const members = channels.get(channel) ?? new Set();
      // `add` returns the set itself. A socket that subscribes twice is still one member and gets
      // each event once.
      channels.set(channel, members.add(socket));
      socket.on('close', () => members.delete(socket));
      say('pusher_internal:subscription_succeeded', {}, channel);
    });
  });

  cloud.onChange = (project, branch) => {
    const channel = `private-${channelOf(project.id)}`;
    const data = JSON.stringify({ kind: 'changed', hint: { branch: branch.name } });
    for (const socket of channels.get(channel) ?? []) {
      socket.send(JSON.stringify({ event: 'project.changed', data, channel }));
    }
  };
}

const channelOf = (projectId: number) => `project.${projectId}`;
