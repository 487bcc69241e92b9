/*
 * Lays out one proposed configuration for the user to judge before it is written: the tree it
 * points at, how much of it the dry run could read, the layers, further facts, notes and the YAML
 * text. Everything is derived from the proposal on each render, without state. The alerts grade
 * the result, from a config that reads nothing, through one that leaves tokens out, to one that
 * reads them all.
 */
import { FolderTree, TriangleAlert } from 'lucide-react';
import { counted } from '../../../common/text/counted.ts';
import type { LeftOutDocument, TokenConfigProposal, TokenTreeCandidate } from '../../../common/tokens/token-import.ts';
import { Alert, Badge, Icon } from '../../kit/kit.ts';
import { LayerTable } from './layer-table.tsx';
import { ProposalFacts } from './proposal-facts.tsx';

/** What Corvalen would read with a proposed configuration, and the file itself. */
export function ProposalDetails({ proposal }: { proposal: TokenConfigProposal }) {
  // The YAML is printed unchanged, and the import screen passes this same string on for writing,
  // so what is shown is what lands on disk.
  const { candidate, dryRun, yaml } = proposal;
  // Dangling references come without braces, which are added for display: color.red is shown as
  // {color.red}.
  const { layers, tokensRead, danglingReferences, leftOut, notes } = dryRun;
  // Tokens in documents that the configuration doesn't cover. With 25 read and documents of 1 and
  // 55 left out, this is 56 and the text says "Read 25 of 81". With nothing left out it is 0, and
  // the alert turns from warning to success.
  const missing = leftOut.reduce((sum, { tokenCount }) => sum + tokenCount, 0);
  // A config that reads no tokens gets its own warning in place of the summary, so the documents
  // left out are not listed in that case.
  return (
    <>
      <p className="token-import__found">
        <Icon icon={FolderTree} tone="muted" />
        <code>{candidate.dir || '.'}</code>
        {candidateSummary(candidate)}
        {candidate.hasResolver && (
          <Badge size="extra-small" variant="info">
            DTCG resolver
          </Badge>
        )}
      </p>
      {tokensRead === 0 ? (
        <Alert variant="warning">
          This config reads no tokens back. It is probably pointing at the wrong directory — pick another candidate, or
          open the project and write the file by hand.
        </Alert>
      ) : (
        <Alert variant={missing > 0 ? 'warning' : 'success'}>
          Read <strong>{tokensRead}</strong>
          {missing > 0 && ` of ${tokensRead + missing}`} tokens across{' '}
          <strong>{layers.filter(({ exists }) => exists).length}</strong> of {layers.length} layers.
          {notes.length > 0 && ` ${counted(notes.length, 'note')} below.`}
          {missing > 0 && <LeftOut documents={leftOut} />}
        </Alert>
      )}
      {danglingReferences.length > 0 && (
        <Alert variant="warning">
          {danglingReferences.length === 1 ? '1 reference leads' : `${danglingReferences.length} references lead`} to no
          token of this tree, such as <code>{`{${danglingReferences[0]}}`}</code>. Corvalen's token build fails until
          the tree holds them.
        </Alert>
      )}
      <section>
        <h2 className="token-import__title">Layers</h2>
        <div className="token-import__layer-list">
          <LayerTable layers={layers} />
        </div>
      </section>
      <ProposalFacts proposal={proposal} />
      {notes.map((note) => (
        <p key={note} className="token-import__note">
          <Icon icon={TriangleAlert} size="small" />
          {note}
        </p>
      ))}
      <section>
        <h2 className="token-import__title">
          <code>corvalen.yml</code> — written to the project root, exactly as shown
        </h2>
        <pre className="token-import__yaml">{yaml}</pre>
      </section>
    </>
  );
}

/** Most projects leave out none or a few; one with two systems may leave out hundreds. */
const MAX_NAMED = 5;

/**
 * Names the documents with the most tokens first, since they matter most to the decision. toSorted
 * works on a copy, which leaves the order in the proposal untouched.
 */
function LeftOut({ documents }: { documents: LeftOutDocument[] }) {
  const named = documents.toSorted((one, other) => other.tokenCount - one.tokenCount).slice(0, MAX_NAMED);
  // With eight documents, five are named and this is 3; with five or fewer it is 0 and the closing
  // line is dropped.
  const more = documents.length - named.length;
  return (
    <>
      {' This configuration leaves out:'}
      <ul className="token-import__left-out">
        {named.map(({ file, tokenCount }) => (
          <li key={file}>
            {counted(tokenCount, 'token')} in <code>{file}</code>
          </li>
        ))}
        {more > 0 && <li>and {counted(more, 'more document')}</li>}
      </ul>
    </>
  );
}

/**
 * Brands are mentioned just for trees that aren't flat: four documents and two brands give "4
 * token documents across 2 brands", a flat tree "4 token documents".
 */
function candidateSummary({ documentCount, shape, brands }: TokenTreeCandidate): string {
  const documents = counted(documentCount, 'token document');
  return shape === 'flat' ? documents : `${documents} across ${counted(brands.length, 'brand')}`;
}
