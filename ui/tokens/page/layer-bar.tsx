import './layer-bar.css';
import { Component, Layers, Palette, Search, Tags } from 'lucide-react';
import { Badge, Icon, type IconComponent, Tab, Tabs, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import type { TokenEditor } from '../state/token-editor.ts';

const LAYER_ICONS: Record<string, IconComponent> = { primitive: Palette, semantic: Tags, component: Component };

export function LayerBar({ editor }: { editor: TokenEditor }) {
  const { layers } = useStore(editor.state, (now) => now.layout);
  const layer = useStore(editor.state, (now) => now.activeLayer);
  const query = useStore(editor.state, (now) => now.searchQuery);
  const hasBrands = useStore(editor.state, (now) => now.brands.length > 1);
  return (
    <div className="layer-bar">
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
