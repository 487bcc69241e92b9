/*
 * Draws the choice of layer and the search field. Both are bound to the editor's store: the active
 * layer and the query are read from there, and each change is written straight back. The tabs are
 * there for any number of layers, and a select joins them when there are many; since both show and
 * set the same active layer, they stay in step.
 */
import './layer-bar.css';
import { Component, Layers, Palette, Search, Tags } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { Badge, Icon, type IconComponent, Select, Tab, Tabs, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import type { TokenEditor } from '../state/token-editor.ts';

/**
 * Keyed by the layer's id. A layer with another id gets the general icon.
 */
const LAYER_ICONS: Record<string, IconComponent> = { primitive: Palette, semantic: Tags, component: Component };

/** With more layers than that, tabs alone would have to be searched through. */
const MANY_LAYERS = 12;

export function LayerBar({ editor }: { editor: TokenEditor }) {
  const { layers } = useStore(editor.state, (now) => now.layout);
  const layer = useStore(editor.state, (now) => now.activeLayer);
  const query = useStore(editor.state, (now) => now.searchQuery);
  // Decides on the "Shared" badge: with a single brand there is no other to share a layer with.
  // The title of the tab doesn't depend on it.
  const hasBrands = useStore(editor.state, (now) => now.brands.length > 1);
  const bar = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the layer may be chosen elsewhere than by its tab
  useEffect(() => {
    // Runs after drawing, when the new tab already carries `aria-selected`. With `nearest` the bar
    // moves no further than it must, and not at all if the tab is in sight.
    bar.current?.querySelector('[role="tab"][aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
  }, [layer]);
  // The limit itself still counts as few: 12 layers get tabs alone, 13 get the select too.
  return (
    <div ref={bar} className="layer-bar">
      {layers.length > MANY_LAYERS && (
        <Select
          className="layer-bar__all"
          size="compact"
          aria-label="Token layer"
          value={layer}
          onChange={(event) => editor.setActiveLayer(event.target.value)}
        >
          {layers.map(({ id, label }) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </Select>
      )}
      <Tabs
        className="layer-bar__layers"
        size="medium"
        collapseInactiveLabels={false}
        aria-label="Token layers"
        value={layer}
        onValueChange={editor.setActiveLayer}
      >
        {layers.map(({ id, label, shared }) => (
          <Tab
            key={id}
            value={id}
            icon={LAYER_ICONS[id] ?? Layers}
            title={shared ? `The ${label.toLowerCase()} layer is shared — edits here affect every brand` : undefined}
          >
            {label}
            {shared && hasBrands && (
              <Badge className="layer-bar__shared" size="xx-small">
                Shared
              </Badge>
            )}
          </Tab>
        ))}
      </Tabs>
      <div className="layer-bar__search">
        <Icon icon={Search} size="small" tone="muted" />
        <TextInput
          type="search"
          size="small"
          placeholder="Search tokens…"
          aria-label="Search tokens"
          spellCheck={false}
          value={query}
          onChange={(event) => editor.setSearchQuery(event.target.value)}
        />
      </div>
    </div>
  );
}
