import './canvas-layers.css';
import { ChevronRight, Component } from 'lucide-react';
import { memo, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { Icon, useTreeKeys } from '../../../kit/kit.ts';
import { useStore } from '../../../store/store.ts';
import { useStudio } from '../../../studio/studio-context.ts';
import type { CanvasBridge } from '../../frame/canvas-bridge.ts';
import { countLayers, type LayerRow, layerRows, NO_FOLDS, withToggled } from './layer-rows.ts';

/** The elements of the rendered story. Each can be inspected from here, and measured against with Alt held. */
export function CanvasLayers({ bridge }: { bridge: CanvasBridge }) {
  const nodes = useStore(bridge.state, (now) => now.tree);
  const inspected = useStore(bridge.state, (now) => now.inspected);
  const [isOpen, setIsOpen] = useState(true);
  const [folds, setFolds] = useState(NO_FOLDS);
  const rows = useMemo(() => layerRows(nodes, folds, inspected), [nodes, folds, inspected]);
  const toggle = useCallback(
    (row: LayerRow) => setFolds((now) => withToggled(now, row, bridge.state.get().inspected)),
    [bridge],
  );
  if (nodes.length === 0) {
    return (
      <p className="canvas-panel__hint canvas-layers__nothing">
        The layers of the story on the canvas show here once it renders.
      </p>
    );
  }
  return (
    <section className="canvas-layers" aria-label="Layers">
      <button type="button" className="canvas-layers__head" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <Icon icon={ChevronRight} size="small" />
        Layers
        <span className="canvas-layers__count">{countLayers(nodes)}</span>
      </button>
      {isOpen && <LayersTree bridge={bridge} rows={rows} selected={inspected?.selector} onToggle={toggle} />}
    </section>
  );
}

interface LayersTreeProps {
  bridge: CanvasBridge;
  rows: LayerRow[];
  /** The selector of the inspected element. */
  selected: string | undefined;
  /** Stays the same function. */
  onToggle: (row: LayerRow) => void;
}

function LayersTree({ bridge, rows, selected, onToggle }: LayersTreeProps) {
  const tree = useRef<HTMLDivElement>(null);
  const press = ({ key }: LayerRow) => bridge.inspectSelector(key);
  const { focusedKey, treeProps } = useTreeKeys(tree, rows, { press, toggle: onToggle });
  const isShown = useStudio()?.visible.includes('layers') ?? true;
  useEffect(() => {
    if (selected && isShown)
      tree.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
  }, [selected, isShown]);

  const stop = [focusedKey, selected].find((key) => rows.some((row) => row.key === key)) ?? rows[0]?.key;
  return (
    <div
      {...treeProps}
      ref={tree}
      className="canvas-layers__tree"
      role="tree"
      aria-label="Layers in the canvas"
      tabIndex={-1}
      onKeyDown={(event) => {
        // Released after nothing else, it would open the application's menu.
        if (event.key === 'Alt') event.preventDefault();
        treeProps.onKeyDown(event);
      }}
    >
      {rows.map(({ key, ...row }) => (
        <LayerItem
          {...row}
          key={key}
          selector={key}
          bridge={bridge}
          isSelected={key === selected}
          isStop={key === stop}
          onToggle={onToggle}
        />
      ))}
    </div>
  );
}

interface LayerItemProps extends Omit<LayerRow, 'key'>, Pick<LayersTreeProps, 'bridge' | 'onToggle'> {
  selector: string;
  isSelected: boolean;
  /** The Tab key leads to it. */
  isStop: boolean;
}

/** Every change of the story brings the whole outline anew, with most rows as they were. */
const LayerItem = memo(({ selector, bridge, isSelected, isStop, onToggle, ...row }: LayerItemProps) => {
  const { level, isExpanded, kind, label, detail } = row;
  const outline = () => bridge.hover(selector);
  const clear = () => bridge.hover(null);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the tree has the keys of all its rows.
    <div
      className={`canvas-layers__row canvas-layers__row--${kind}`}
      style={{ '--canvas-layer-indent': `${12 * (level - 1)}px` } as React.CSSProperties}
      role="treeitem"
      data-row={selector}
      aria-level={level}
      aria-expanded={isExpanded}
      aria-selected={isSelected}
      title={detail || label}
      tabIndex={isStop ? 0 : -1}
      onPointerEnter={outline}
      onFocus={outline}
      onPointerLeave={clear}
      onBlur={clear}
      onClick={() => bridge.inspectSelector(selector)}
    >
      {isExpanded !== undefined && (
        <button
          type="button"
          className="canvas-layers__twist"
          tabIndex={-1}
          aria-label={`${isExpanded ? 'Collapse' : 'Expand'} ${label}`}
          onClick={(event) => {
            event.stopPropagation();
            onToggle({ ...row, key: selector });
          }}
        >
          <Icon icon={ChevronRight} size="small" />
        </button>
      )}
      {kind === 'component' && <Icon icon={Component} size="small" className="canvas-layers__mark" />}
      <span className="canvas-layers__label">{label}</span>
      {detail && kind !== 'cell' && <span className="canvas-layers__detail">{detail}</span>}
    </div>
  );
});
