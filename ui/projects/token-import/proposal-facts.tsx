/*
 * Turns the remaining findings of a proposal into a description list: brands, modes, CSS prefix,
 * token build and the files kept for the app itself. Rows that depend on a finding, such as modes
 * or built stylesheets, are left out when there is none. The prefix and the build have rows in any
 * case, because "not detected" is something the user should know too, and two helpers word their
 * outcomes.
 */
import type { ReactNode } from 'react';
import type {
  CssPrefixInference,
  TokenBuildDetection,
  TokenConfigProposal,
} from '../../../common/tokens/token-import.ts';

/** What else was found out about the project, a labelled row each. */
export function ProposalFacts({ proposal: { config, dryRun, cssPrefix, build } }: { proposal: TokenConfigProposal }) {
  // May be absent, and then the row is dropped. The first context is marked as the default, so the
  // order of this list carries meaning.
  const { modes } = config.tokens;
  return (
    <dl className="token-import__facts">
      <Fact label="Brands">
        {dryRun.brands.map(({ name, isDefault }) => (
          <span key={name} className="token-import__brand">
            {name} {isDefault && <em>default</em>}
          </span>
        ))}
      </Fact>
      {modes && (
        <Fact label="Modes">
          {modes.contexts.map((mode, index) => (
            <span key={mode} className="token-import__brand">
              {mode} {index === 0 && <em>default</em>}
            </span>
          ))}
        </Fact>
      )}
      <Fact label="CSS prefix">{prefixText(cssPrefix)}</Fact>
      {cssPrefix.builtCss.length > 0 && (
        <Fact label="Built stylesheets">
          {cssPrefix.builtCss.map((path) => (
            <code key={path}>{path}</code>
          ))}
        </Fact>
      )}
      <Fact label="Token build">{buildText(build)}</Fact>
      <Fact label="Corvalen's own files">
        <code>{dryRun.brandsManifestPath}</code>
        {dryRun.hostOwned && (
          <Muted> — kept out of your token directory, so opening this project leaves no diff in it.</Muted>
        )}
      </Fact>
      {dryRun.requiresStaging && (
        <Fact label="Build input">
          staged per brand, because this tree holds every brand's documents in one directory.
        </Fact>
      )}
    </dl>
  );
}

/**
 * A term and its description, grouped in a div as HTML allows inside a dl. It has to be rendered
 * within one.
 */
function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="token-import__fact">
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

const Muted = ({ children }: { children: ReactNode }) => <span className="token-import__muted">{children}</span>;

/**
 * Null is tested first because it differs from a prefix that is merely falsy: null means nothing
 * was detected and shows the reason, the other means the build was found to use no prefix. A
 * prefix of acme is shown as --acme-….
 */
function prefixText({ prefix, reason, matched }: CssPrefixInference): ReactNode {
  if (prefix === null) return <Muted>not detected — left unset. {reason}</Muted>;
  if (prefix) return <code>--{prefix}-…</code>;
  return (
    <Muted>
      none — this build emits <code>--color-…</code> ({matched} properties matched)
    </Muted>
  );
}

/**
 * Without a build the reason, if there is one, goes between the two sentences. With one, the
 * closing remark depends on the source: a command picked by a language model asks for a second
 * look, any other is presented as the one script declared.
 */
function buildText({ build, source, reason }: TokenBuildDetection): ReactNode {
  if (!build) {
    return (
      <Muted>
        left for you to fill in{reason && ` — ${reason}`} Without it, Corvalen runs its own Style Dictionary build.
      </Muted>
    );
  }
  // Joined with spaces for reading, so npm with run and tokens shows as "npm run tokens".
  // Arguments are not quoted, so this text is no command to execute.
  return (
    <>
      <code>{[build.command, ...build.args].join(' ')}</code>
      {build.cwd && (
        <>
          <Muted> in </Muted>
          <code>{build.cwd}</code>
        </>
      )}
      <Muted>
        {source === 'llm'
          ? ' — chosen from the scripts this repo declares. Worth a look.'
          : ' — the one script this repo declares for tokens.'}
      </Muted>
    </>
  );
}
