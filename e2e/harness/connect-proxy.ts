/*
 * Runs an HTTP server on the loopback address that answers plain requests with 405 and joins the
 * socket of a CONNECT request to its target in both directions, noting each target in `tunnels`.
 * It closes when the test ends.
 */
import { createServer } from 'node:http';
import { type AddressInfo, connect, type Socket } from 'node:net';
import { onTestFinished } from 'vitest';

/** A company's proxy, which only opens tunnels. It knows where `hosts` lie, whom nobody else can reach. */
export async function connectProxy(hosts: Record<string, string> = {}) {
  const tunnels: string[] = [];
  const sockets = new Set<Socket>();
  const server = createServer((_, response) => response.writeHead(405).end());
  server.on('connect', ({ url = '' }, near: Socket) => {
    tunnels.push(url);
    const [host = '', port] = url.split(':');
    // Only the host is looked up: the port stays as asked, and `tunnels` keeps the name that the
    // client gave.
    const far = connect(Number(port), hosts[host] ?? host, () => {
      near.write('HTTP/1.1 200 Connection established\r\n\r\n');
      near.pipe(far).pipe(near);
    });
    for (const socket of [near, far]) {
      sockets.add(socket);
      // Piping passes no errors on, and an 'error' without a listener would end the process.
      socket.on('error', () => [near, far].map((end) => end.destroy()));
      socket.on('close', () => sockets.delete(socket));
    }
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => {
    // A closing server waits for its open connections, so the tunnels are cut first.
    for (const socket of sockets) socket.destroy();
    server.close();
  });
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, tunnels };
}
