import { join } from 'node:path';
import type { ShellWindow } from '../../common/desktop/desktop-shell.ts';
import { parsedJson } from '../../common/text/json-text.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { updateFile } from '../files/atomic-file.ts';
import { formatJson } from '../files/json-file.ts';
import { OWNER_ONLY, userFolder } from '../settings/settings-store.ts';

/**
 * Before a project's page is shown at an address: removes what the pages of others have left there, also before the last
 * start. A service worker would get the sources of whatever is served at its address next.
 */
export async function forgetOtherPages(
  window: Pick<ShellWindow, 'forgetPagesAt'>,
  projectRoot: string,
  address: string,
): Promise<void> {
  const origin = URL.parse(address)?.origin;
  if (!origin) return;
  // Whose pages the browser holds, and at which addresses it holds nobody else's.
  await updateFile(
    join(userFolder(), 'shown-pages.json'),
    async (text) => {
      const { project, origins } = fieldsOf(parsedJson(text ?? ''));
      const own = project === projectRoot && Array.isArray(origins) ? origins : [];
      if (own.includes(origin)) return null;
      await window.forgetPagesAt(origin);
      return formatJson({ project: projectRoot, origins: [...own, origin] });
    },
    OWNER_ONLY,
  );
}
