/** For the page: the milliseconds from the next such event until `isDone` holds, and is painted. */
export function timeToPaint(event: string, isDone: string): string {
  return `new Promise((done) => {
    let began = 0;
    addEventListener('${event}', ({ timeStamp }) => { began = timeStamp; }, { capture: true, once: true });
    const look = () => requestAnimationFrame(() => {
      if (!began || !(${isDone})) return look();
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => done(performance.now() - began);
      port2.postMessage(0);
    });
    look();
  })`;
}
