import { EditorView } from '@codemirror/view';
import { useEffect, useRef } from 'react';
import { createRoot } from 'react-dom/client';

/** What the application is measured against: a scroll of the same folder in the bare editor kit, and nothing else. */
function BarePage({ text }: { readonly text: string }) {
  const parent = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!parent.current) return undefined;
    const view = new EditorView({
      doc: text,
      parent: parent.current,
      extensions: EditorView.lineWrapping,
    });
    view.focus();
    return () => view.destroy();
  }, [text]);
  return <div ref={parent} />;
}

const storage = await navigator.storage.getDirectory();
const folder = await storage.getDirectoryHandle('bench');
const file = await (await folder.getFileHandle(`${location.hash.slice(1)}.md`)).getFile();
const root = document.getElementById('root');
if (root) createRoot(root).render(<BarePage text={await file.text()} />);
