import type { ToolServices } from './services.ts';

/** For tests: the services that a tool may reach. Any other fails, and says which one it was. */
export function standInServices(services: Partial<ToolServices> = {}): ToolServices {
  return new Proxy(services, {
    get: (_, name: keyof ToolServices) => services[name] ?? (() => Promise.reject(new Error(`${name} isn't there`))),
  }) as ToolServices;
}
