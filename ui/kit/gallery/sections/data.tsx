/*
 * Shows sample tables, a tree, bar charts and line charts as the data section of the gallery.
 * Section hands a render function to every Specimen; the table and chart ones pass the inverted
 * flag on, while the tree ignores it. The samples are module constants, so a render only reads
 * them and builds the columns or rows that depend on a flag or on state. Of the components
 * declared here, only Library holds state: what is folded, what is selected and whether the tree
 * is shown.
 */
import './data.css';
import { useRef, useState } from 'react';
import {
  Badge,
  type BadgeProps,
  BarChart,
  type ChartCategory,
  type ChartSeries,
  LineChart,
  Table,
  type TableColumn,
  TREE_LINE,
  TreeHead,
  TreeItem,
  type TreeRow,
  useTreeKeys,
} from '../../kit.ts';
import { Row, Specimen } from '../specimen.tsx';
import { type TokenRow, tokenRows } from './token-rows.ts';

export const title = 'Data';
export const id = 'data';

export function Section() {
  return (
    <>
      <Specimen name="Table" note="Sorts, searches and filters by itself." layout="stacked">
        {(inverted) => <Tables inverted={inverted} />}
      </Specimen>
      <Specimen name="Tree" note="What lies inside what. The arrow keys move and fold.">
        {() => <Library />}
      </Specimen>
      <Specimen name="BarChart" note="Amounts side by side. A press picks one out." layout="stacked">
        {(inverted) => <BarCharts inverted={inverted} />}
      </Specimen>
      <Specimen name="LineChart" note="How amounts change over time." layout="stacked">
        {(inverted) => <LineCharts inverted={inverted} />}
      </Specimen>
    </>
  );
}

/**
 * Names double as row keys and React keys, so a name may occur only once across families and
 * members. The five members are also the count given to TreeHead as a literal.
 */
const LIBRARY = { Forms: ['Checkbox', 'Select', 'Text field'], Navigation: ['Breadcrumbs', 'Tabs'] };

/**
 * Flattens the families into the rows now visible, in display order. A folded family keeps its own
 * row but adds no members: with Forms folded the result is Forms, Navigation, Breadcrumbs, Tabs,
 * which is four rows instead of seven. Positions start at 1 and count within the parent, so Tabs
 * is 2 of 2 whatever is folded above it.
 */
function libraryRows(folded: ReadonlySet<string>): TreeRow[] {
  return Object.entries(LIBRARY).flatMap(([family, members], place, { length }) => [
    { key: family, level: 1, position: place + 1, siblings: length, isExpanded: !folded.has(family) },
    ...(folded.has(family) ? [] : members).map((key, index) => {
      // Members carry no isExpanded, which leaves it undefined for a row that has nothing to
      // unfold.
      return { key, level: 2, position: index + 1, siblings: members.length };
    }),
  ]);
}

/**
 * Rows are derived from the folded set on each render and never stored. Because the state lives
 * here and not inside the conditional tree, closing the head and opening it again keeps the
 * folding and the selection.
 */
function Library() {
  const tree = useRef<HTMLDivElement>(null);
  const [isOpen, setIsOpen] = useState(true);
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set());
  const [selected, select] = useState('Select');
  const rows = libraryRows(folded);
  // Reads the direction from the row: an expanded one has its key added, any other has it removed.
  // It builds a new Set each time because React compares state by identity and would skip the
  // render if the old one were changed in place.
  const toggle = ({ key, isExpanded }: TreeRow) =>
    setFolded(new Set(isExpanded ? [...folded, key] : [...folded].filter((other) => other !== key)));
  // The keyboard gets the same select and toggle as the pointer handlers below, so both ways
  // change the same state.
  const { focusedKey, treeProps } = useTreeKeys(tree, rows, { press: ({ key }) => select(key), toggle });
  // Picks the row marked as the stop: the focused one if visible, else the selected one, else the
  // first. If Text field is both focused and selected and Forms is folded, neither key is found
  // and the stop becomes Forms. Without the check for visibility no row would be marked.
  const stop = [focusedKey, selected].find((key) => rows.some((row) => row.key === key)) ?? rows[0]?.key;
  return (
    <div className="tree-example">
      <TreeHead label="Components" count={5} isOpen={isOpen} onClick={() => setIsOpen(!isOpen)} />
      {isOpen && (
        <div {...treeProps} ref={tree} role="tree" aria-label="Components" tabIndex={-1}>
          {rows.map((row, index) => (
            <TreeItem
              key={row.key}
              className={`tree-example__row tree-example__row--level-${row.level}`}
              style={{ top: (index + 1) * TREE_LINE }}
              row={row}
              name={row.key}
              isSelected={row.key === selected}
              isStop={row.key === stop}
              onToggle={() => toggle(row)}
              onClick={() => select(row.key)}
            >
              {row.key}
            </TreeItem>
          ))}
        </div>
      )}
    </div>
  );
}

/**
 * Coverage is a fraction from 0 to 1, not a percentage.
 */
interface ComponentRow {
  name: string;
  platforms: string;
  status: 'Released' | 'In review' | 'Draft';
  variants: number;
  coverage: number;
}

const COMPONENTS: ComponentRow[] = [
  { name: 'Button', platforms: 'React, SwiftUI, Compose', status: 'Released', variants: 15, coverage: 1 },
  { name: 'Date picker', platforms: 'React', status: 'Draft', variants: 4, coverage: 0.32 },
  { name: 'Dialog', platforms: 'React, SwiftUI', status: 'In review', variants: 6, coverage: 0.78 },
  { name: 'Navigation bar', platforms: 'React, Compose', status: 'Released', variants: 9, coverage: 0.94 },
];

/**
 * The Record type makes the compiler demand a badge variant for every status, so a new status
 * cannot be added without one.
 */
const STATUS: Record<ComponentRow['status'], BadgeProps['variant']> = {
  Released: 'success',
  'In review': 'info',
  Draft: 'neutral',
};

/**
 * Multiplies by 100 itself, so 0.32 reads as 32 %. An undefined locale means the default of the
 * runtime, and the exact spacing follows it.
 */
const percent = new Intl.NumberFormat(undefined, { style: 'percent' });

/**
 * A function, unlike TOKEN_COLUMNS, because the badge in the status cell needs the inverted flag.
 */
function componentColumns(inverted: boolean): TableColumn<ComponentRow>[] {
  return [
    { id: 'name', header: 'Component', accessor: 'name', sortable: true, width: '25%' },
    { id: 'platforms', header: 'Platforms', accessor: 'platforms', filterable: true },
    {
      id: 'status',
      header: 'Status',
      // A rendered badge has no order of its own, so the plain status goes along as the value to
      // sort by.
      accessor: ({ status }) => ({
        content: (
          <Badge size="xx-small" variant={STATUS[status]} inverted={inverted}>
            {status}
          </Badge>
        ),
        sortValue: status,
      }),
      sortable: true,
      filterable: true,
    },
    { id: 'variants', header: 'Variants', accessor: 'variants', align: 'end', sortable: true },
    {
      id: 'coverage',
      header: 'Specs covered',
      // Sorts by the number, not the text: as strings, "100%" would come before "32%".
      accessor: ({ coverage }) => ({ content: percent.format(coverage), sortValue: coverage }),
      align: 'end',
      sortable: true,
    },
  ];
}

/**
 * Shared by the long table and the loading one, so a change to a column shows in both.
 */
const TOKEN_COLUMNS: TableColumn<TokenRow>[] = [
  {
    id: 'name',
    header: 'Token',
    // The swatch is decoration inside the cell; sorting uses the bare name.
    accessor: ({ name, colour }) => ({
      content: (
        <span className="token-name">
          <span className="token-swatch" style={{ background: colour }} />
          {name}
        </span>
      ),
      sortValue: name,
    }),
    sortable: true,
  },
  { id: 'layer', header: 'Layer', accessor: 'layer', sortable: true },
  { id: 'uses', header: 'Uses', accessor: 'uses', align: 'end', sortable: true },
  { id: 'changed', header: 'Changed', accessor: 'changed', align: 'end', sortable: true },
];

/**
 * The flag reaches the first table's badges through its columns, and each caption through the
 * surface word. Rows are identified by name, so names must be unique within a table. The first
 * table asks for coverage in descending order: Button 1, Navigation bar 0.94, Dialog 0.78, Date
 * picker 0.32.
 */
function Tables({ inverted }: { inverted: boolean }) {
  const surface = inverted ? 'dark' : 'light';
  return (
    <>
      <Table
        columns={componentColumns(inverted)}
        rows={COMPONENTS}
        getRowId={(row) => row.name}
        caption={`Components, ${surface}`}
        defaultSort={{ columnId: 'coverage', direction: 'descending' }}
      />
      <Row label={`${tokenRows.length.toLocaleString()} rows, compact`} direction="column">
        <Table
          columns={TOKEN_COLUMNS}
          rows={tokenRows}
          getRowId={(row) => row.name}
          caption={`Tokens, ${surface}`}
          captionVisibility="hidden"
          density="compact"
          globalFilterLabel="Search tokens"
          wrapperClassName="long-table"
        />
      </Row>
      <Row label="Loading" direction="column">
        <Table
          columns={TOKEN_COLUMNS}
          rows={[]}
          getRowId={(row) => row.name}
          caption={`Tokens of a new brand, ${surface}`}
          captionVisibility="hidden"
          showGlobalFilter={false}
          loading
        />
      </Row>
    </>
  );
}

/**
 * Each label serves as the id too, and the series below use these ids as the keys of their values.
 */
const RELEASES: ChartCategory[] = ['2.0', '2.1', '2.2', '2.3', '3.0', '3.1'].map((label) => ({ id: label, label }));

/**
 * Android has no entry for 2.2: the key is left out, which is different from an amount of 0.
 */
const ADOPTION: ChartSeries[] = [
  { id: 'web', label: 'Web', values: { '2.0': 184, '2.1': 232, '2.2': 268, '2.3': 305, '3.0': 341, '3.1': 358 } },
  { id: 'ios', label: 'iOS', values: { '2.0': 96, '2.1': 121, '2.2': 158, '2.3': 149, '3.0': 203, '3.1': 231 } },
  { id: 'android', label: 'Android', values: { '2.0': 42, '2.1': 77, '2.3': 118, '3.0': 166, '3.1': 198 } },
];

/**
 * The second chart gets series but no categories, so it shows the state with nothing to plot.
 */
function BarCharts({ inverted }: { inverted: boolean }) {
  return (
    <>
      <BarChart
        title={`Screens built from the library, ${inverted ? 'dark' : 'light'}`}
        description="By release. Android skipped 2.2."
        categories={RELEASES}
        series={ADOPTION}
        inverted={inverted}
      />
      <BarChart title="Screens by brand" categories={[]} series={ADOPTION} inverted={inverted} />
    </>
  );
}

/**
 * The inverted chart starts with the point for Text at 2.2 selected, whose value is 21; the other
 * starts with no selection. Borders leaves out 2.2, so a gap within a line is shown as well.
 */
function LineCharts({ inverted }: { inverted: boolean }) {
  return (
    <LineChart
      title={`Contrast failures per release, ${inverted ? 'dark' : 'light'}`}
      categories={RELEASES}
      series={[
        { id: 'text', label: 'Text', values: { '2.0': 48, '2.1': 39, '2.2': 21, '2.3': 12, '3.0': 4, '3.1': 2 } },
        { id: 'icons', label: 'Icons', values: { '2.0': 31, '2.1': 33, '2.2': 27, '2.3': 19, '3.0': 11, '3.1': 8 } },
        { id: 'borders', label: 'Borders', values: { '2.0': 12, '2.1': 18, '2.3': 9, '3.0': 7, '3.1': 6 } },
      ]}
      defaultSelected={inverted ? { categoryId: '2.2', seriesId: 'text' } : null}
      inverted={inverted}
    />
  );
}
