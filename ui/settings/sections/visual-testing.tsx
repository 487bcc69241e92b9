/*
 * Turns visual testing on or off and looks after the browser it needs. The switch is a saved
 * setting, while the browser's status, download progress and error live in a store outside the
 * components. A download therefore carries on, and its progress is still there, when the user
 * leaves this section and comes back. Mounting the browser field reads the status anew, and the
 * download button appears only once the browser is known to be missing.
 */
import './visual-testing.css';
import { Camera } from 'lucide-react';
import { Fragment, useEffect } from 'react';
import { isDesktopShell } from '../../bridge/shell.ts';
import { Button, Card, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { FailureLine, Field, Hint } from '../fields/field.tsx';
import { SettingSwitch } from '../fields/setting-switch.tsx';
import { useSavedSwitch } from '../fields/use-saved-switch.ts';
import type { SettingsSection } from './settings-section.ts';
import { downloadTestBrowser, readTestBrowser, testBrowser } from './test-browser.ts';

export const visualTesting: SettingsSection = {
  id: 'visual-testing',
  label: 'Visual Testing',
  description: 'Let the agent screenshot components from Storybook and diff against baselines.',
  icon: Camera,
  Body: VisualTestingSection,
};

/**
 * The browser field does not depend on the switch, so the browser can be downloaded before visual
 * testing is enabled.
 */
function VisualTestingSection() {
  const { isOn, error, change } = useSavedSwitch('visualTestingEnabled');
  return (
    <Card surface="inverted" padding="compact">
      <Field
        label="Visual Testing"
        state={isOn ? { variant: 'success', text: 'Enabled' } : { variant: 'warning', text: 'Disabled' }}
      >
        <SettingSwitch isOn={isOn} onChange={change}>
          Enable visual testing
        </SettingSwitch>
        <Hint>
          Exposes <code>screenshot_component</code> to the agent. After writing or editing a component, the agent
          captures each story from Storybook (headless Playwright), reasons over the screenshots, and can diff them
          against committed baselines in <code>.visual-baselines/</code>. Requires Storybook to be running. Turn off if
          you don't use Storybook or prefer to skip visual checks.
        </Hint>
        <FailureLine>{error}</FailureLine>
      </Field>
      <BrowserField />
    </Card>
  );
}

function BrowserField() {
  const { status, progress, error } = useStore(testBrowser, (now) => now);
  // Reading without an argument also clears an earlier error, so a failure message does not
  // outlast a visit to another section. The void drops the promise, since an effect may return
  // only a cleanup function or nothing.
  useEffect(() => void readTestBrowser(), []);
  // A null status means unknown, not missing, so no download is offered while the check runs. As a
  // const, it also lets TypeScript treat status as non-null wherever isMissing has been tested.
  const isMissing = status !== null && !status.installed;
  // Compared with null, not tested for truth, because null is the store's mark for no running
  // installer.
  const isDownloading = progress !== null;
  // The other builds are joined with commas placed before all but the first: revisions 11 and 12
  // read "chromium-11, chromium-12". They are mentioned only while the right build is missing, to
  // explain why a filled cache does not help.
  return (
    <Field
      label="Browser"
      state={{ variant: 'neutral', text: status ? (status.installed ? 'Installed' : 'Not installed') : 'Checking…' }}
    >
      <Hint>
        Visual testing drives a headless Chromium that Playwright downloads separately from the app
        {status?.revision && (
          <>
            {' '}
            (build <code>chromium-{status.revision}</code>)
          </>
        )}
        .
        {isMissing && status.otherRevisions.length > 0 && (
          <>
            {' '}
            Your cache has{' '}
            {status.otherRevisions.map((revision, index) => (
              <Fragment key={revision}>
                {index > 0 && ', '}
                <code>chromium-{revision}</code>
              </Fragment>
            ))}{' '}
            from another project, but Playwright only accepts its own pinned build.
          </>
        )}
        {isMissing && isDesktopShell() && ' Where it can’t be downloaded, the browser behind this window stands in.'}
        {status?.installed && ' Corvalen re-downloads it automatically if it ever goes missing.'}
      </Hint>
      {isMissing && (
        <>
          <div>
            <Button
              variant="secondary"
              size="small"
              leadingIcon={<Icon icon={Camera} />}
              disabled={isDownloading}
              onClick={downloadTestBrowser}
            >
              {isDownloading ? 'Downloading…' : 'Download browser'}
            </Button>
          </div>
          <Hint>
            {isDownloading ? (
              progress
            ) : (
              <>
                Or run <code>{status.installCommand}</code> yourself.
              </>
            )}
          </Hint>
        </>
      )}
      {error && <InstallFailure message={error} />}
    </Field>
  );
}

/** The reason comes first. What the installer had to say can be long. */
function InstallFailure({ message }: { message: string }) {
  // The message is cut at blank lines: the first paragraph is the reason and the rest is the
  // output, joined again with its blank lines. A reason followed by two paragraphs gives one
  // failure line and one scrolling block; a message without a blank line gives no block.
  const [reason = '', ...output] = message.split('\n\n');
  return (
    <>
      <FailureLine>{reason}</FailureLine>
      {output.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by keys
        <pre className="settings-page__output" tabIndex={0}>
          {output.join('\n\n')}
        </pre>
      )}
    </>
  );
}
