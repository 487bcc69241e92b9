import './ai-setup-screen.css';
import { ArrowRight } from 'lucide-react';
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
        {isOwnKey ? (
          <OwnKeyOption settings={settings} form={form} />
        ) : (
          <HostedOption settings={settings} form={form} onConnect={setup.connectHosted} />
        )}
        <Button
          className="onboarding__switch"
          variant="ghost"
          size="small"
          onClick={isOwnKey ? setup.useHosted : setup.useOwnKey}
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
            {isBusy ? 'Saving…' : 'Continue'}
          </Button>
        </footer>
      </div>
    </main>
  );
}
