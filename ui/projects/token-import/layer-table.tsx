/*
 * Lists the layers of a dry run in a table, one row each, with the file a layer is read from and
 * what was found in it. The column headings are there for screen readers alone, and the icon
 * carries a label so that found or missing is not told by colour only.
 */
import { Check, X } from 'lucide-react';
import type { DryRunLayerReport } from '../../../common/tokens/token-import.ts';
import { Badge, Icon } from '../../kit/kit.ts';

/**
 * Existence and error are looked at separately: exists sets the row's class and icon, while an
 * error takes the place of the count. A missing layer without an error therefore still shows its
 * count, such as 0 tokens.
 */
export function LayerTable({ layers }: { layers: readonly DryRunLayerReport[] }) {
  return (
    <table className="token-import__layers">
      <thead className="visually-hidden">
        <tr>
          <th scope="col">Layer</th>
          <th scope="col">Document</th>
          <th scope="col">Tokens</th>
        </tr>
      </thead>
      <tbody>
        {layers.map((layer) => (
          <tr key={layer.id} className={layer.exists ? undefined : 'token-import__layer--missing'}>
            <th scope="row">
              <Icon
                icon={layer.exists ? Check : X}
                size="small"
                tone={layer.exists ? 'success' : 'inherit'}
                aria-label={layer.exists ? 'Found' : 'Missing'}
              />
              {layer.label}
              {layer.shared && <Badge size="extra-small">shared</Badge>}
            </th>
            <td>
              <code>{layer.file}</code>
            </td>
            <td>
              {layer.error ? <span className="token-import__fault">{layer.error}</span> : <Count layer={layer} />}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * The sample is one token as proof of what was read, for instance "e.g. color.red = #f00". Without
 * a sample the count stands alone.
 */
function Count({ layer: { tokenCount, sample } }: { layer: DryRunLayerReport }) {
  return (
    <>
      <strong>{tokenCount}</strong> tokens
      {sample && (
        <span className="token-import__sample">
          e.g. <code>{sample.path}</code> = <code>{sample.value}</code>
        </span>
      )}
    </>
  );
}
