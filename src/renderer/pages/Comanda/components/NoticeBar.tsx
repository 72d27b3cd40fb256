import { hideNotice, useNotice } from '../notices';

/** Shows the latest notice over the page's title, where it covers no button that the waiter may be about to press. */
export function NoticeBar() {
  const { notice } = useNotice();
  return (
    <div aria-live="assertive" className="pointer-events-none fixed inset-x-0 top-0 z-10 mx-auto max-w-2xl p-2 pl-16">
      {notice && (
        <p
          className={`tint-${notice.tone} tinted flex min-h-12 items-center justify-between gap-3 rounded-lg border px-4 py-2 font-semibold shadow-md`}
        >
          {/* Errors are shown to the end, in smaller letters so that they cover less of the page. */}
          <span className={notice.tone === 'danger' ? 'text-sm' : 'line-clamp-2'}>{notice.text}</span>
          {notice.action && (
            <button
              type="button"
              className="border-line-strong text-ink pointer-events-auto h-11 shrink-0 rounded-md border px-4"
              onClick={() => {
                hideNotice();
                notice.action?.onPress();
              }}
            >
              {notice.action.label}
            </button>
          )}
        </p>
      )}
    </div>
  );
}
