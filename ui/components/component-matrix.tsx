/*
 * Draws a table with a row for each component and a column for each platform, and offers in each
 * cell what can be done there: record, review or approve where the component exists, port where
 * another platform can serve as the source. The listings come from one hook, whose load function
 * is called again after a recording or an approval so that the cells show the new state. Porting
 * and reviewing are only handed to the parent through callbacks. While a recording runs, or the
 * parent says it is busy, the cells are disabled.
 */
import './component-matrix.css';
import { RefreshCw } from 'lucide-react';
import { useState } from 'react';
import type { ConformanceStatus, Deviation, PlatformComponentListing } from '../../common/components/components.ts';
import { Alert, Badge, Button, EmptyState, Heading, Icon, Spinner, Table, type TableColumn } from '../kit/kit.ts';
import { useAttempt } from '../store/attempt.ts';
import { ApprovalDialog } from './matrix/approval-dialog.tsx';
import { CONFORMANCE_LABELS } from './matrix/conformance.ts';
import { ConformanceLabel, PortCell, StatusCell } from './matrix/matrix-cell.tsx';
import {
  groupComponentsAcrossPlatforms,
  type MatrixRow,
  matrixComponentId,
  namedPerPlatformNote,
  type PlatformListings,
  portSource,
  upToDate,
} from './matrix/matrix-rows.ts';
import { keepRowStop, stepAmongRows } from './matrix/row-stop.ts';
import { useMatrixData } from './matrix/use-matrix-data.ts';

export interface PortRequest {
  /** As the source platform spells it. */
  componentName: string;
  sourcePlatformId: string;
  targetPlatformId: string;
  targetFramework: string;
  componentId?: string | undefined;
}

export interface PlatformRendering {
  componentName: string;
  platformId: string;
}

export interface ReviewRequest extends PlatformRendering {
  /** The same component where it follows the spec already. */
  model?: PlatformRendering | undefined;
}

export interface ComponentMatrixProps {
  /** The columns, in order; all platforms when there are none. */
  platformIds?: string[];
  title?: string;
  onPort: (request: PortRequest) => void;
  /**
   * The matrix waits for this promise before it loads the listings again, so it should settle only
   * once the record is written.
   */
  onRecordSynced: (rendering: PlatformRendering) => Promise<unknown>;
  onReviewConformance: (request: ReviewRequest) => void;
  /** Gets the deviations that the designer has seen. */
  onApproveDeviations: (rendering: PlatformRendering, deviations: Deviation[]) => Promise<unknown>;
  /** An agent run or a platform's set-up is in progress. */
  isBusy?: boolean;
}

interface Approving {
  rendering: PlatformRendering;
  /** As it was when the dialog was opened: what is approved is what the designer has read there. */
  platform: PlatformComponentListing | undefined;
}

/** Each component's standing on each platform. */
export function ComponentMatrix({
  platformIds,
  title = 'Component Matrix',
  isBusy = false,
  ...actions
}: ComponentMatrixProps) {
  const { listings, failure, load } = useMatrixData(isBusy);
  const [recording, setRecording] = useState<PlatformRendering | null>(null);
  const [approving, setApproving] = useState<Approving | null>(null);
  // Two separate attempts: an error from recording appears under “Nothing was recorded”, while the
  // other one only drives the Refresh button’s loading state.
  const { error: refusal, attempt } = useAttempt();
  const refreshing = useAttempt();

  // The rendering is remembered first, which marks its cell and disables the others. The listings
  // are loaded within the same attempt, after the record, so the mark stays until the table has
  // the new status.
  const record = async (rendering: PlatformRendering) => {
    setRecording(rendering);
    await attempt(async () => {
      await actions.onRecordSynced(rendering);
      await load();
    });
    setRecording(null);
  };
  return (
    <div className="component-matrix">
      <header className="component-matrix__header">
        <Heading level="h1" size="subsection">
          {title}
        </Heading>
        <Button
          variant="secondary"
          size="small"
          leadingIcon={<Icon icon={RefreshCw} />}
          loading={refreshing.isBusy}
          disabled={isBusy}
          onClick={() => refreshing.attempt(load)}
        >
          Refresh
        </Button>
      </header>
      {refusal !== null && (
        <Alert variant="error" inverted className="component-matrix__refusal" heading="Nothing was recorded">
          {refusal}
        </Alert>
      )}
      {failure !== null && (
        <Alert variant="error" inverted>
          Error: {failure}
        </Alert>
      )}
      {listings === null ? (
        failure === null && (
          <p className="component-matrix__loading" role="status">
            <Spinner size="small" announce={false} />
            Loading component data...
          </p>
        )
      ) : (
        <MatrixTable
          {...actions}
          title={title}
          listings={listings}
          platformIds={columnIds(listings, platformIds)}
          isBusy={isBusy || recording !== null}
          recording={recording}
          onRecord={record}
          onApprove={(rendering) => setApproving({ rendering, platform: listings[rendering.platformId] })}
        />
      )}
      {approving && (
        <ApprovalDialog
          componentName={approving.rendering.componentName}
          platform={approving.platform}
          onClose={() => setApproving(null)}
          onApprove={async (deviations) => {
            await actions.onApproveDeviations(approving.rendering, deviations);
            // Comes after the approval, since the table still holds the listings from before it.
            await load();
          }}
        />
      )}
    </div>
  );
}
ComponentMatrix.displayName = 'ComponentMatrix';

/**
 * Wanted ids keep their order, and those without a listing are dropped: with listings for vue and
 * react, ['react', 'ios'] gives ['react']. The table relies on this when it looks up a listing by
 * column id without checking that it exists.
 */
function columnIds(listings: PlatformListings, wanted: string[] = []): string[] {
  return wanted.length > 0 ? wanted.filter((id) => Object.hasOwn(listings, id)) : Object.keys(listings);
}

/** In pixels. A platform's cells need as much for a status and two buttons. */
const PLATFORM_WIDTH = 216;
/**
 * The least width of the name column, in pixels. It also goes into the table’s minimum width: with
 * two platforms that is 190 + 2 × 216 = 622.
 */
const NAME_WIDTH = 190;
/**
 * An estimated width per character, in pixels; characters above U+2E80, such as Chinese or
 * Japanese ones, count with the wider value below.
 */
const LETTER = 8;
const WIDE_LETTER = 13;

/**
 * The longest name stands in one line where the platforms leave it the room. The table draws only the rows in sight, so it
 * can't measure that itself.
 */
function nameWidth(rows: MatrixRow[], platformCount: number): string {
  // The sum starts at 24, which leaves some room beside the letters. A name of 30 Latin letters
  // comes to 24 + 30 × 8 = 264 pixels. Spreading the label counts code points, so a character made
  // of two UTF-16 units counts once.
  const widths = rows.map(({ label }) =>
    [...label].reduce((sum, letter) => sum + (letter > '\u2e80' ? WIDE_LETTER : LETTER), 24),
  );
  // What the container’s width leaves once each platform has its share; cqi is a hundredth of the
  // container’s inline size.
  const room = `100cqi - ${PLATFORM_WIDTH * platformCount}px`;
  // With two platforms and a longest name of 264 pixels, a container of 600 leaves 168, so the
  // column gets its minimum of 190; one of 660 leaves 228, which it takes; one of 800 leaves 368,
  // and it stops at 264. The maximum includes NAME_WIDTH, so it can’t fall below the minimum when
  // all names are short or there are no rows.
  return `clamp(${NAME_WIDTH}px, ${room}, ${Math.max(NAME_WIDTH, ...widths)}px)`;
}

interface MatrixTableProps extends Pick<ComponentMatrixProps, 'onPort' | 'onReviewConformance'> {
  title: string;
  listings: PlatformListings;
  platformIds: string[];
  isBusy: boolean;
  recording: PlatformRendering | null;
  onRecord: (rendering: PlatformRendering) => void;
  onApprove: (rendering: PlatformRendering) => void;
}

function MatrixTable({ title, listings, platformIds, ...cells }: MatrixTableProps) {
  const rows = groupComponentsAcrossPlatforms(listings, platformIds);
  // Gathers each platform’s own problem and the spec problems of its components. A missing one
  // becomes an empty array, which flattening removes.
  const problems = platformIds.flatMap((id) => {
    const { problem, componentStatus = {} } = listings[id] ?? {};
    return [problem ?? [], Object.values(componentStatus).flatMap(({ specProblem }) => specProblem ?? [])].flat();
  });
  // The same message can come from several components or platforms. It is shown once, which also
  // keeps the keys unique.
  const mistakes = [...new Set(problems)].map((problem) => (
    <Alert key={problem} variant="error" inverted className="component-matrix__mistake">
      {problem} Correct it, then press Refresh.
    </Alert>
  ));
  // With no rows, the mistakes take the place of the empty state, since the library may look empty
  // only because something couldn’t be read.
  if (rows.length === 0) {
    const message = platformIds.length > 1 ? 'No components found across any platform.' : 'No components found.';
    return problems.length > 0 ? mistakes : <EmptyState className="component-matrix__empty" title={message} />;
  }
  const columns: TableColumn<MatrixRow>[] = [
    {
      id: 'component',
      header: 'Component',
      width: nameWidth(rows, platformIds.length),
      accessor: (row) => (
        <span className="component-matrix__name" title={namedPerPlatformNote(row, listings) || undefined}>
          {row.label}
        </span>
      ),
    },
    ...platformIds.map((platformId) => ({
      id: platformId,
      header: <PlatformHeader platform={listings[platformId] as PlatformComponentListing} />,
      // The cell gets all listings and column ids, not just its own, because it looks for a port
      // source or an up-to-date model on the other platforms.
      accessor: (row: MatrixRow) => matrixCell(row, platformId, { listings, platformIds, ...cells }),
    })),
  ];
  return (
    <>
      {mistakes}
      <Table
        ref={keepRowStop}
        onKeyDown={stepAmongRows}
        columns={columns}
        rows={rows}
        getRowId={(row) => row.key}
        caption={title}
        captionVisibility="hidden"
        density="compact"
        showGlobalFilter={false}
        wrapperClassName="component-matrix__table"
        style={{ minWidth: NAME_WIDTH + PLATFORM_WIDTH * platformIds.length }}
      />
      <Legend />
    </>
  );
}

/**
 * The order of the checks matters. A platform with a problem, or one that is neither initialised
 * nor awaiting setup, gets a plain note before its components are looked at. After that, a
 * component that exists here gets its status, and one that is absent gets a port button if a
 * source is found, or else a dash.
 */
function matrixCell(row: MatrixRow, platformId: string, matrix: Omit<MatrixTableProps, 'title'>) {
  const { listings, platformIds, isBusy, recording } = matrix;
  const platform = listings[platformId] as PlatformComponentListing;
  if (platform.problem) return <span className="component-matrix__none">can’t be read</span>;
  // A platform that awaits setup passes this check, so the components it has still show their
  // status.
  if (!platform.initialized && !platform.awaitingSetup) return <span className="component-matrix__none">not init</span>;

  // Platforms may spell the same component differently, so the row keeps a name for each. No entry
  // means that this platform doesn’t have the component.
  const componentName = row.spellings.get(platformId);
  if (componentName !== undefined) {
    // This platform’s own spelling is used, because statuses are keyed by it and the callbacks get
    // it along with the platform.
    const rendering = { componentName, platformId };
    return (
      <StatusCell
        summary={platform.componentStatus[componentName]}
        isRecording={recording?.componentName === componentName && recording.platformId === platformId}
        disabled={isBusy}
        onRecord={() => matrix.onRecord(rendering)}
        onReview={() => matrix.onReviewConformance({ ...rendering, model: upToDate(row, listings, platformIds) })}
        onApprove={() => matrix.onApprove(rendering)}
      />
    );
  }
  const sourcePlatformId = portSource(row, listings, platformIds, platformId);
  if (sourcePlatformId === undefined) return <span className="component-matrix__none">—</span>;
  // The port request names the component as the source spells it; the target has no spelling yet.
  const spelling = row.spellings.get(sourcePlatformId) as string;
  const request = {
    componentName: spelling,
    sourcePlatformId,
    targetPlatformId: platformId,
    targetFramework: platform.framework,
    componentId: matrixComponentId(listings, sourcePlatformId, spelling),
  };
  // The button shows the source’s display name, or its id where the listing has no name.
  const from = listings[sourcePlatformId]?.name ?? sourcePlatformId;
  return <PortCell from={from} disabled={isBusy} onPort={() => matrix.onPort(request)} />;
}

/**
 * The framework is left out where it differs from the platform’s name only in case: “Vue” with
 * “vue” shows one label, “Web” with “react” shows both.
 */
function PlatformHeader({ platform }: { platform: PlatformComponentListing }) {
  const { name, framework } = platform;
  return (
    <span className="component-matrix__platform">
      <span className="component-matrix__platform-name">{name}</span>
      {framework.toLowerCase() !== name.toLowerCase() && (
        <span className="component-matrix__framework">{framework}</span>
      )}
      {platform.awaitingSetup && (
        <Badge
          size="extra-small"
          variant="warning"
          title="These components synced from your team. Set this platform up in the platform picker to build and preview them."
        >
          needs setup
        </Badge>
      )}
    </span>
  );
}

/**
 * Takes its entries from the keys of CONFORMANCE_LABELS, so a status added there appears here as
 * well, in that order.
 */
function Legend() {
  return (
    <section className="component-matrix__legend" aria-label="Conformance status legend">
      {(Object.keys(CONFORMANCE_LABELS) as ConformanceStatus[]).map((status) => (
        <ConformanceLabel key={status} status={status} />
      ))}
      <span className="component-matrix__legend-note">
        Libraries are implementation details unless they change the spec contract.
      </span>
    </section>
  );
}
