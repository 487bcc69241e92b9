/*
 * Serves the window's requests to run visual tests, query a story's DOM and manage the test
 * browser. The two handlers that need a project first have `placeOf` work out where to look: which
 * Storybook, which baselines folder and which browser to fall back on. The browser handlers take
 * no project and pass their progress on to the window.
 */
import { join } from 'node:path';
import { strangerAtAddress } from '../common/canvas/storybook.ts';
import { storybookBaseUrl, storybookRoot } from '../common/canvas/storybook-address.ts';
import { componentFileNames } from '../common/components/component-file-names.ts';
import { visualTests } from '../common/contract/visual-tests.ts';
import { storybookServer } from '../lib/canvas/storybook-server.ts';
import { BASELINES_FOLDER } from '../lib/checks/baselines.ts';
import { hearOwnDownloads } from '../lib/checks/browser-choice.ts';
import { runQueryDom } from '../lib/checks/dom-queries.ts';
import { getBrowserStatus, installChromium } from '../lib/checks/test-browser.ts';
import { runVisualTest, type VisualTestPlace } from '../lib/checks/visual-tests.ts';
import { portableRelative } from '../lib/files/portable-path.ts';
import { storybookCwd } from '../lib/layout/library-root.ts';
import { getActivePlatformContext } from '../lib/layout/platform-context.ts';
import { type Desktop, inProject, serve } from './serve.ts';

export const registerVisualTestHandlers = ({ shell, window }: Desktop) => {
  // The address is picked in order: the one asked for, then that of the Storybook server already
  // started, then the one from the project's conventions. The started server isn't consulted when
  // the request names an address.
  const placeOf = async (projectRoot: string, askedAddress?: string): Promise<VisualTestPlace> => {
    // Another project may have a component of the same name.
    const own = askedAddress ? null : await storybookServer.started();
    // `own` is null for a named address, so this applies only to the server found running; a
    // message stops the request before any test or query begins.
    const stranger = own && strangerAtAddress(own);
    if (stranger) throw new Error(stranger);
    const { conventions, dsLibDir } = await getActivePlatformContext(projectRoot);
    return {
      storybook: {
        address: storybookRoot(askedAddress ?? own?.address ?? storybookBaseUrl(conventions)),
        folder: portableRelative(projectRoot, storybookCwd(dsLibDir, conventions)),
        storyFileOf: (componentName) => componentFileNames(conventions, componentName).story,
      },
      baselinesDir: join(projectRoot, BASELINES_FOLDER),
      standInBrowser: shell.installedBrowser,
    };
  };
  // Shares its channel with the install handler below, so one listener in the window hears both.
  hearOwnDownloads((text) => window.send('browser-install', text));
  return serve(visualTests, {
    runVisualTest: inProject(async (projectRoot, request) =>
      runVisualTest(request, await placeOf(projectRoot, request.storybookBaseUrl)),
    ),
    queryDom: inProject(async (projectRoot, query) =>
      runQueryDom(query, await placeOf(projectRoot, query.storybookBaseUrl)),
    ),
    getPlaywrightBrowserStatus: () => getBrowserStatus(),
    installPlaywrightBrowser: () => installChromium((text) => window.send('browser-install', text)),
  });
};
