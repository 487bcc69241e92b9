/*
 * Draws the rendered story's elements as a foldable tree that is kept in step with the canvas. The
 * tree and the inspected element come from the bridge's state and pass through `layerRows` with
 * the folds held here, which gives a flat list of rows. The tree places each row by its index and
 * draws only some of them, while pointer, focus and keys go back to the bridge as hovers and
 * inspections. A new inspection then returns through the state, and marks its row and scrolls to
 * it.
 */
import './canvas-layers.css';
import { Component } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { Icon, TREE_LINE, TreeHead, TreeItem, useTreeKeys, useViewWindow } from '../../../kit/kit.ts';
import { useStore } from '../../../store/store.ts';
import { useStudio } from '../../../studio/studio-context.ts';
import type { CanvasBridge } from '../../frame/canvas-bridge.ts';
import { countLayers, type LayerRow, layerRows, NO_FOLDS, withToggled } from './layer-rows.ts';

/** The elements of the rendered story. Each can be inspected from here, and measured against with Alt held. */
export function CanvasLayers({ bridge }: { bridge: CanvasBridge }) {
  // This is empty until a story has rendered, and the hint below stands in for the tree then. The
  // hooks all come before that return, as React needs them in the same order on each render.
  const nodes = useStore(bridge.state, (now) => now.tree);
  const inspected = useStore(bridge.state, (now) => now.inspected);
  const [isOpen, setIsOpen] = useState(true);
  // The folds live here and not in the tree below, so closing and opening the head keeps them.
  const [folds, setFolds] = useState(NO_FOLDS);
  // The inspected element is an input of the rows, because the way down to it is opened even where
  // nobody unfolded it.
  const rows = useMemo(() => layerRows(nodes, folds, inspected), [nodes, folds, inspected]);
  if (nodes.length === 0) {
    return (
      <p className="canvas-panel__hint canvas-layers__nothing">
        The layers of the story on the canvas show here once it renders.
      </p>
    );
  }
  return (
    <div className="canvas-layers">
      <TreeHead
        className="canvas-layers__head"
        label="Layers"
        count={countLayers(nodes)}
        isOpen={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      />
      {isOpen && (
        <LayersTree
          bridge={bridge}
          rows={rows}
          selected={inspected?.selector}
          onToggle={(row) => setFolds(withToggled(folds, row, inspected))}
        />
      )}
    </div>
  );
}

interface LayersTreeProps {
  bridge: CanvasBridge;
  rows: LayerRow[];
  /** The selector of the inspected element. */
  selected: string | undefined;
  onToggle: (row: LayerRow) => void;
}

/** Draws the rows in sight, and those that the keyboard needs: a board has many hundreds. */
function LayersTree({ bridge, rows, selected, onToggle }: LayersTreeProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const { from, to } = useViewWindow(scroller);
  // A row's key is its element's selector, so it can go to the bridge as it is. The keyboard uses
  // this, and a click on a row makes the same call.
  const press = ({ key }: LayerRow) => bridge.inspectSelector(key);
  const { focusedKey, treeProps } = useTreeKeys(scroller, rows, { press, toggle: onToggle });
  // Rows that go away while the pointer or the focus is on them don't tell.
  useEffect(() => () => bridge.hover(null), [bridge]);
  // Outside a studio there is no list of visible panels, and the layers count as shown.
  const isShown = useStudio()?.visible.includes('layers') ?? true;
  // It runs again when the panel comes into view, so an element inspected while the layers were
  // hidden is scrolled to once they show. The selected row can be found because `isDrawn` keeps it
  // in the document even when it is out of sight.
  useEffect(() => {
    if (selected && isShown) bringIntoView(scroller.current?.querySelector('[aria-selected="true"]'));
  }, [selected, isShown]);

  // The tree has a single Tab stop: the focused row, else the selected one, else the first. A key
  // whose row was folded away is passed over, or Tab would find no way into the tree. With focus
  // last on `a > b` and `a` folded since, the stop moves to the selected row if that still shows,
  // and otherwise to the first.
  const stop = [focusedKey, selected].find((key) => rows.some((row) => row.key === key)) ?? rows[0]?.key;
  // A row is in sight when any part of it lies between `from` and `to`. With `from` at two row
  // heights, the row at index 1 ends exactly there and is left out, while index 2 is drawn. The
  // stop, the focused row and the selected row are drawn wherever they are, because removing them
  // would drop the focus, the way in by Tab or the target of the scrolling.
  const isDrawn = (key: string, top: number) =>
    (top + TREE_LINE > from && top < to) || key === stop || key === focusedKey || key === selected;
  return (
    <div ref={scroller} className="canvas-layers__scroller">
      <div
        {...treeProps}
        className="canvas-layers__tree"
        style={{ height: rows.length * TREE_LINE }}
        role="tree"
        aria-label="Layers in the canvas"
        tabIndex={-1}
      >
        {rows.map(
          (row, index) =>
            isDrawn(row.key, index * TREE_LINE) && (
              <LayerItem
                key={row.key}
                row={row}
                top={index * TREE_LINE}
                bridge={bridge}
                isSelected={row.key === selected}
                isStop={row.key === stop}
                onToggle={() => onToggle(row)}
              />
            ),
        )}
      </div>
    </div>
  );
}

/** A deep row begins far to the right. */
const bringIntoView = (row: Element | null | undefined) =>
  row?.querySelector('.canvas-layers__label')?.scrollIntoView({ block: 'nearest', inline: 'nearest' });

interface LayerItemProps {
  row: LayerRow;
  top: number;
  bridge: CanvasBridge;
  isSelected: boolean;
  /** The Tab key leads to it. */
  isStop: boolean;
  onToggle: () => void;
}

function LayerItem({ row, top, bridge, isSelected, isStop, onToggle }: LayerItemProps) {
  const { key, level, kind, label, detail } = row;
  // A cell shows its detail only in the tooltip, so neither the visible text nor the accessible
  // name has it.
  const note = kind === 'cell' ? '' : detail;
  const outline = () => bridge.hover(key);
  const clear = () => bridge.hover(null);
  return (
    <TreeItem
      row={row}
      name={label}
      isSelected={isSelected}
      isStop={isStop}
      onToggle={onToggle}
      className={`canvas-layers__row canvas-layers__row--${kind}`}
      style={{ top, '--canvas-layer-indent': `${12 * (level - 1)}px` } as React.CSSProperties}
      aria-label={`${label} ${note}`.trim()}
      title={detail || label}
      onPointerEnter={outline}
      onFocus={({ currentTarget }) => {
        // Walking the tree by key outlines each element just as the pointer does. The scrolling
        // goes to the label and not the row, since the label is what the indent pushes aside.
        outline();
        bringIntoView(currentTarget);
      }}
      onPointerLeave={clear}
      onBlur={clear}
      onClick={() => bridge.inspectSelector(key)}
    >
      {kind === 'component' && <Icon icon={Component} size="small" className="canvas-layers__mark" />}
      <span className="canvas-layers__label">{label}</span>{' '}
      {note && <span className="canvas-layers__detail">{note}</span>}
    </TreeItem>
  );
}
