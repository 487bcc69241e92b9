import './ai-setup-screen.css';
import { ArrowRight } from 'lucide-react';
import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { Button, Heading, Icon, Logo } from '../kit/kit.ts';
import { HostedOption } from './ai-setup/hosted-option.tsx';
import { OwnKeyOption } from './ai-setup/own-key-option.tsx';
import { useAiSetup } from './ai-setup/use-ai-setup.ts';

export interface AiSetupScreenProps {
  /** Called whenever the settings may have what the studio needs to go on. */
  onDone: () => unknown;
}

/** The first run's question: how will the studio generate? */
export function AiSetupScreen({ onDone }: AiSetupScreenProps) {
  const setup = useAiSetup(onDone);
  const { settings, form, isOwnKey, isBusy } = setup;
  const option = useRef<HTMLDivElement>(null);
  return (
    <main className="onboarding app__gate app__appear">
      <div className="onboarding__content">
        <header className="onboarding__header">
          <Logo surface="dark" />
          <Heading level="h1" size="section">
            {isOwnKey ? 'Bring your own key' : 'Welcome to Corvalen'}
          </Heading>
          <p className="onboarding__subtitle">
            {isOwnKey
              ? 'Use your own Anthropic key or any OpenAI-compatible endpoint.'
              : "First, let's sort out how you'll generate."}
          </p>
        </header>
        <div ref={option}>
          {isOwnKey ? (
            <OwnKeyOption settings={settings} form={form} />
          ) : (
            <HostedOption settings={settings} form={form} onConnect={setup.connectHosted} />
          )}
        </div>
        <Button
          className="onboarding__switch"
          variant="ghost"
          size="small"
          onClick={() => {
            flushSync(isOwnKey ? setup.useHosted : setup.useOwnKey);
            // The button is now below what it has brought.
            option.current?.querySelector<HTMLElement>('input:checked, input, button')?.focus();
          }}
        >
          {isOwnKey ? 'Use Corvalen hosted AI instead' : "I'll use my own API key instead"}
        </Button>
        <footer className="onboarding__footer">
          <Button variant="ghost" size="small" disabled={isBusy} onClick={setup.skip}>
            Skip for now
          </Button>
          <Button
            variant={isOwnKey ? 'primary' : 'secondary'}
            size="small"
            trailingIcon={<Icon icon={ArrowRight} />}
            disabled={isBusy || !setup.canContinue}
            onClick={setup.complete}
          >
            {isBusy ? 'Saving…' : form.isKeyRefused ? 'Continue without a working key' : 'Continue'}
          </Button>
        </footer>
      </div>
    </main>
  );
}
