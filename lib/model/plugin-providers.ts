/** What the model's connection asks of the plugins. */
export interface PluginProviders {
  resolve: ResolvePluginProvider;
  /** Starts the provider's program for one question. Aborting the signal ends it. */
  startCommand(
    providerId: string,
    request: Record<string, unknown>,
    listener: { onChunk(text: string): void; onError(message: string): void; onDone(): void },
    signal: AbortSignal,
  ): Promise<void>;
}

/** Null for an id that names no plugin provider; fails when the plugin can't serve it. */
export type ResolvePluginProvider = (providerId: string) => Promise<PluginProvider | null>;

/** A provider that a plugin declares, the plugin's saved values filled in. */
export interface PluginProvider {
  declaration: { type: string; models?: string[] };
  /** Empty when the plugin declares none. */
  baseUrl: string;
  headers: Record<string, string>;
}
