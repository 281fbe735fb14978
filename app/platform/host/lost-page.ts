// Both languages at once: the translation tables may not have come when the program goes.
const CLOSED = ['ซาวันโตปิดแล้ว โปรดเปิดโปรแกรมอีกครั้ง', 'Savanto has closed. Please start the program again.'];
const ELSEWHERE = ['ซาวันโตเปิดอยู่ในหน้าต่างอื่นแล้ว', 'Savanto is open in another window.'];

const STYLE = `position: fixed; inset: 0; z-index: 2147483647; display: flex; flex-direction: column;
  align-items: center; justify-content: center; gap: 8px; background: #f1f4f7; font-size: 20px;`;

let isLeaving = false;
if (typeof addEventListener === 'function') addEventListener('pagehide', () => (isLeaving = true));

/** A page without its host can save nothing: it must not look as if it could. */
export function coverLostPage(isOpenElsewhere: boolean): void {
  if (isLeaving) return;
  const cover = document.createElement('div');
  cover.style.cssText = STYLE;
  cover.setAttribute('role', 'alert');
  for (const text of isOpenElsewhere ? ELSEWHERE : CLOSED) {
    const line = document.createElement('p');
    line.style.margin = '0';
    line.textContent = text;
    cover.append(line);
  }
  document.body.append(cover);
}
