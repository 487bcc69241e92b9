/** Does something as on another system, as far as Node's name of it tells. Paths stay this system's. */
export async function onPlatform<Result>(platform: NodeJS.Platform, work: () => Promise<Result>): Promise<Result> {
  const own = process.platform;
  Object.defineProperty(process, 'platform', { value: platform });
  return work().finally(() => Object.defineProperty(process, 'platform', { value: own }));
}
