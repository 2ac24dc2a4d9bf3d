import { configSection, dataText, type DataMap } from '../../engine/config';
import { booleanOr, textOr } from '../../kit/keeping/type-settings';
import type { TreeViewNode } from './model';

/** The pack of the icons that are always there. Sources and settings name it. */
const ownPack = 'mermaid-treeview:';

const outlines: ReadonlyMap<string, string> = new Map([
  [
    'folder',
    'M3 6.5A1.5 1.5 0 0 1 4.5 5h4.6l2.4 2.5h8A1.5 1.5 0 0 1 21 9v9a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18z',
  ],
  [
    'file',
    'M6.5 3h7L19 8.5v11a1.5 1.5 0 0 1-1.5 1.5h-11A1.5 1.5 0 0 1 5 19.5v-15A1.5 1.5 0 0 1 6.5 3zM13.5 3v5.5H19',
  ],
]);

const ownName = ({ nodeType }: TreeViewNode) => (nodeType === 'directory' ? 'folder' : 'file');

/** The icon of a node with its pack; nothing for a node without one. */
export function iconOf(node: TreeViewNode, settings: DataMap): string | undefined {
  const named = node.icon ?? settledIcon(node, settings);
  if (named === undefined || named === 'none') return undefined;
  if (named.includes(':')) return named;
  const pack = textOr(settings.get('defaultIconPack'), '');
  return pack && !outlines.has(named) ? `${pack}:${named}` : ownPack + named;
}

/** What the settings say of a file's name, else of its extension. */
function settledIcon(node: TreeViewNode, settings: DataMap): string | undefined {
  if (!booleanOr(settings.get('showIcons'), false)) return undefined;
  const own = ownPack + ownName(node);
  if (node.nodeType === 'directory') return own;
  const dot = node.name.lastIndexOf('.');
  const extension = dot > 0 ? node.name.slice(dot).toLowerCase() : '';
  const extensions = configSection(settings, 'extensionIcons');
  const found =
    configSection(settings, 'filenameIcons').get(node.name) ??
    (extension ? (extensions.get(extension) ?? extensions.get(extension.slice(1))) : undefined);
  return found ? dataText(found) : own;
}

/** The drawing of an icon that the host doesn't know. */
export function ownIcon(icon: string, node: TreeViewNode): string {
  const name = icon.startsWith(ownPack) ? icon.slice(ownPack.length) : '';
  const outline = outlines.get(name) ?? outlines.get(ownName(node)) ?? '';
  return `<path d="${outline}" stroke="var(--_m)" stroke-width="1.5"/>`;
}
