/** While the application loads, the boot mark leans a little towards the pointer. */
export function tiltBootMark(): void {
  const root = document.documentElement;
  const mark = document.getElementById('veskBootMark');
  const onMove = (event: PointerEvent) => {
    if (!mark || !root.hasAttribute('data-storage-loading')) {
      window.removeEventListener('pointermove', onMove);
      return;
    }
    const x = event.clientX / window.innerWidth - 0.5;
    const y = event.clientY / window.innerHeight - 0.5;
    mark.style.transform = `rotateY(${(x * 24).toFixed(1)}deg) rotateX(${(-y * 24).toFixed(1)}deg)`;
  };
  window.addEventListener('pointermove', onMove);
}
