import { readScrolls, type WantedScroll } from '~/grammar/read-scrolls';

import { bytesOf, FolderFiles, orNothing } from '../back-ends/folder-files';

// Reads scrolls beside the page. The first message brings the folder that they lie in; each other one
// names some of them, and a port for the answer.
let files: FolderFiles;

type Message = FileSystemDirectoryHandle | readonly WantedScroll[];

addEventListener('message', ({ data, ports }: MessageEvent<Message>) => {
  if (data instanceof FileSystemDirectoryHandle) files = new FolderFiles(data);
  else void readScrolls(data, open).then((found) => ports[0]?.postMessage(found));
});

async function open(path: string) {
  const file = await orNothing(files.open(path));
  return { time: file?.lastModified, bytes: async () => file && bytesOf(file, path) };
}
