/*
 * Stands between choosing a folder and opening it as a project, when it is unclear where the
 * tokens are. A folder without a config gets an offer: pick a found tree, look at its proposal,
 * then write the file and open. A folder that has one gets a comparison that writes nothing. Both
 * run their buttons through useOpening, which keeps the busy state and the error, and leave the
 * opening itself to the callbacks.
 */
import './token-import.css';
import { FileCheck2, FolderSearch, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import type { TokenConfigProposal, TokenImportProposal } from '../../../common/tokens/token-import.ts';
import { writeTokenConfig } from '../../bridge/project-scaffold.ts';
import { Button, Heading, Icon, type IconComponent, Logo } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { CandidateChoice } from './candidate-choice.tsx';
import { ProposalDetails } from './proposal-details.tsx';

export interface TokenImportScreenProps {
  /** The folder being opened. */
  directory: string;
  proposal: TokenImportProposal;
  /** It was the wrong folder. */
  onBack: () => void;
  /** Opens the folder as it is. */
  onSkip: () => unknown;
  /** Opens the folder once its `corvalen.yml` is there. */
  onWritten: () => unknown;
}

/** Offers to say, in a `corvalen.yml`, where a project keeps its tokens. */
export function TokenImportScreen(props: TokenImportScreenProps) {
  // Compared with null and not tested for truth, so a config without any text still leads to the
  // comparison and is not offered for writing. Passing it on separately also narrows its type to a
  // string.
  const { existingConfig } = props.proposal;
  return existingConfig === null ? <Offer {...props} /> : <Comparison {...props} existingConfig={existingConfig} />;
}
TokenImportScreen.displayName = 'TokenImportScreen';

function Offer({ directory, proposal: { proposals, truncated }, onBack, onSkip, onWritten }: TokenImportScreenProps) {
  // Starts with the first proposal, as the list comes best first.
  const [index, setIndex] = useState(0);
  // Undefined when no tree was found. The details and the write button are then left out, and
  // going back or opening without a config remain.
  const selected = proposals[index];
  // Skipping and writing share one state, so while either is under way the buttons of the footer
  // are all held back.
  const { isWorking, error, skip, write } = useOpening(directory, onSkip, onWritten);
  // The heading goes by the first folder of the best proposal, not of the selected one, so it
  // doesn't change with the choice. A dir of tokens/brands counts as an own arrangement inside
  // tokens; design, or no proposal at all, gets the other heading.
  return (
    <div className="token-import">
      {proposals[0]?.candidate.dir.split('/')[0] === 'tokens' ? (
        <Header icon={FolderSearch} title="This project arranges its tokens in its own way">
          Corvalen looks for a folder for each brand in <code>tokens/</code>. A <code>corvalen.yml</code> tells it what
          this repo has there instead — nothing moves, and nothing is written until you confirm.
        </Header>
      ) : (
        <Header icon={FolderSearch} title="This project keeps its tokens somewhere else">
          Corvalen looks in <code>tokens/</code> by default. A <code>corvalen.yml</code> points it at the tree this repo
          actually uses — nothing moves, and nothing is written until you confirm.
        </Header>
      )}
      {proposals.length === 0 && (
        <p className="token-import__text">
          No token tree was found outside <code>tokens/</code>. You can open the project and write a{' '}
          <code>corvalen.yml</code> by hand later.
        </p>
      )}
      {proposals.length > 1 && <CandidateChoice proposals={proposals} selected={index} onSelect={setIndex} />}
      {selected && <ProposalDetails proposal={selected} />}
      {truncated && (
        <p className="token-import__note">
          <Icon icon={TriangleAlert} size="small" />
          The scan stopped at its size limit, so it may not have seen every token tree in this repo.
        </p>
      )}
      <footer className="token-import__actions">
        {error && (
          <p className="token-import__error" role="alert">
            {error}
          </p>
        )}
        <Button variant="ghost" disabled={isWorking} onClick={onBack}>
          Back
        </Button>
        <Button variant="secondary" disabled={isWorking} onClick={skip}>
          Open without a config
        </Button>
        {selected && (
          <Button loading={isWorking} onClick={() => write(selected)}>
            Write corvalen.yml & open
          </Button>
        )}
      </footer>
    </div>
  );
}

/**
 * Sets the existing file beside the best proposal alone; other candidates aren't shown, since
 * there is nothing to choose here.
 */
function Comparison({
  directory,
  proposal: { proposals },
  onBack,
  onSkip,
  onWritten,
  existingConfig,
}: TokenImportScreenProps & { existingConfig: string }) {
  // The hook's write is left out on purpose of this view: opening the project goes through skip,
  // and onWritten is passed just because the hook takes it.
  const { isWorking, error, skip } = useOpening(directory, onSkip, onWritten);
  return (
    <div className="token-import">
      <Header icon={FileCheck2} title="This project already has a corvalen.yml">
        Corvalen will not overwrite it. Here is what it would have proposed, beside what is on disk.
      </Header>
      <div className="token-import__panes">
        <section>
          <h2 className="token-import__title">On disk</h2>
          <pre className="token-import__yaml">{existingConfig}</pre>
        </section>
        <section>
          <h2 className="token-import__title">Proposed</h2>
          <pre className="token-import__yaml">
            {proposals[0]?.yaml ?? 'No token tree found to propose a config for.'}
          </pre>
        </section>
      </div>
      <footer className="token-import__actions">
        {error && (
          <p className="token-import__error" role="alert">
            {error}
          </p>
        )}
        <Button variant="secondary" disabled={isWorking} onClick={onBack}>
          Back
        </Button>
        <Button disabled={isWorking} onClick={skip}>
          Open project
        </Button>
      </footer>
    </div>
  );
}

function Header({ icon, title, children }: { icon: IconComponent; title: string; children: React.ReactNode }) {
  return (
    <header className="token-import__header">
      <Logo surface="dark" />
      <Heading level="h1" size="section">
        <Icon icon={icon} size="large" tone="muted" />
        {title}
      </Heading>
      <p className="token-import__text">{children}</p>
    </header>
  );
}

/** Opening ends with the window loading again, so only a failure comes back here. */
function useOpening(directory: string, onSkip: () => unknown, onWritten: () => unknown) {
  const { error, isBusy, attempt } = useAttempt();
  // Holds the outcome of the last attempt. After a success it keeps the buttons off until the
  // window has loaded again, a gap in which a second press would open the project twice.
  const [isOpening, setIsOpening] = useState(false);
  /** The text that lies on disk by now: the services don't write it a second time. */
  const [written, setWritten] = useState<string | null>(null);

  const open = async (work: () => unknown) => {
    // A failure has to bring the buttons back, so that the user can try again or take the other
    // way. The fallback text is for failures that carry no message.
    setIsOpening(await attempt(work, (message) => message || 'Could not write corvalen.yml.'));
  };
  return {
    isWorking: isBusy || isOpening,
    error,
    skip: () => open(onSkip),
    write: ({ yaml, candidate }: TokenConfigProposal) =>
      open(async () => {
        // If the write worked but the opening failed, a second press with the same text goes
        // straight to onWritten; writing again would be refused because the file now exists. The
        // text is compared, so a different proposal does go to the writer.
        if (written !== yaml) await writeTokenConfig(directory, yaml, candidate.brands);
        // Placed between the two awaits: a write that failed is not remembered, while one that
        // worked is, even if the opening then fails.
        setWritten(yaml);
        // Awaited so that a rejected opening reaches attempt and is shown like a failed write.
        await onWritten();
      }),
  };
}
