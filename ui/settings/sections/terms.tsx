/*
 * Shows whether the terms were accepted, and which version and when, with buttons to read them and
 * the privacy policy. It only reads the acceptance from the settings store; nothing here records
 * one.
 */
import { ScrollText } from 'lucide-react';
import { useState } from 'react';
import { Button, Card } from '../../kit/kit.ts';
import { lazily } from '../../store/lazily.tsx';
import { useStore } from '../../store/store.ts';
import { PRIVACY_POLICY_URL } from '../../terms/terms-version.ts';
import { settings } from '../../workspace/settings.ts';
import { Field, Hint } from '../fields/field.tsx';
import type { SettingsSection } from './settings-section.ts';

/**
 * The dynamic import lets the bundler keep the modal's code apart from this page. It stands at
 * module level so the component keeps one identity; made inside TermsSection, it would be a new
 * type on each render and remount.
 */
const TermsModal = lazily(async () => (await import('../../terms/terms-modal.tsx')).TermsModal);

export const terms: SettingsSection = {
  id: 'terms',
  label: 'Terms of Service',
  description: 'The terms you agreed to when you started using Corvalen, and our privacy policy.',
  icon: ScrollText,
  Body: TermsSection,
};

function TermsSection() {
  const [isReading, setIsReading] = useState(false);
  // The version alone decides whether the terms count as accepted. The time only adds to the
  // sentence, which leaves out the date when none is stored.
  const version = useStore(settings, (now) => now.termsAcceptedVersion);
  const acceptedAt = useStore(settings, (now) => now.termsAcceptedAt);
  return (
    <Card surface="inverted" padding="compact">
      <Field
        label="Terms of Service"
        state={
          version
            ? { variant: 'success', text: `Accepted · v${version}` }
            : { variant: 'warning', text: 'Not accepted' }
        }
      >
        <Hint>
          {version
            ? `You accepted version ${version} of the Corvalen Terms of Service${acceptedAt ? ` on ${longDate(acceptedAt)}` : ''}.`
            : 'You have not accepted the Terms of Service on this device yet. You will be asked to accept them before using the app.'}
        </Hint>
        <div className="settings-page__actions">
          <Button variant="secondary" size="small" onClick={() => setIsReading(true)}>
            View terms
          </Button>
          <Button variant="secondary" size="small" href={PRIVACY_POLICY_URL} target="_blank" rel="noreferrer">
            Privacy policy
          </Button>
        </div>
      </Field>
      {isReading && <TermsModal onClose={() => setIsReading(false)} />}
    </Card>
  );
}

/**
 * The undefined locale means the runtime's own. The day is worked out in the local time zone, so a
 * time near midnight UTC can show as the neighbouring day. Text that cannot be parsed gives
 * "Invalid Date" instead of throwing.
 */
function longDate(time: string): string {
  return new Date(time).toLocaleDateString(undefined, { year: 'numeric', month: 'long', day: 'numeric' });
}
