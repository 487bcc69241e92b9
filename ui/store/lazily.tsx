import { type ComponentType, useEffect, useState } from 'react';

const unread: (() => Promise<void>)[] = [];

/**
 * A part of the screen whose code the first screen doesn't wait for. What stands around it stays meanwhile. React's own
 * `lazy` would leave the place empty for 300 ms, however soon the code is there.
 */
export function lazily<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let Part: ComponentType<Props> | undefined;
  const read = async () => {
    Part ??= await load();
  };
  unread.push(read);
  return (props) => {
    const [isRead, setIsRead] = useState(Part !== undefined);
    const [failure, setFailure] = useState<Error | null>(null);
    useEffect(() => {
      if (!isRead) read().then(() => setIsRead(true), setFailure);
    }, [isRead]);
    if (failure) throw failure;
    return Part && <Part {...props} />;
  };
}

/** Reads the code of all such parts while the window has nothing else to do, so that each is there when it is asked for. */
export async function readAhead(): Promise<void> {
  for (const read of unread) {
    await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 1000 }));
    await read().catch(() => {});
  }
}
