/** How the connection stands by which the cloud tells of teammates' changes. */
export type RealtimeStatus = 'connecting' | 'connected' | 'disconnected';

export type RealtimeEvent =
  /** Something has changed in the cloud, on the branch that the files belong to. The payload is as the cloud sent it. */
  { type: 'nudge'; payload: unknown } | { type: 'status'; status: RealtimeStatus };

/** Without a connection, the reason is for those who look into it: a sync only takes a little longer then. */
export type RealtimeStart = { enabled: true } | { enabled: false; reason: string };
