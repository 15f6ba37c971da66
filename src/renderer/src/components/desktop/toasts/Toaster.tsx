import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react';
import { createPortal } from 'react-dom';
import { Toaster as Sonner } from 'sonner';

import { useText } from '../../../lib/language';

/** The window's one toast host. Any screen shows a toast with `toast.success(text)` or `toast.error(text)` of sonner. */
export function Toaster() {
  const label = useText({ en: 'Notifications', zh: '通知' });
  // A portal into the body: a toast must stay in front of the dialog that caused it.
  return createPortal(
    <Sonner
      containerAriaLabel={label}
      position="bottom-right"
      offset={{ bottom: 'var(--toasts-above, 24px)' }} // a view may have its controls there
      mobileOffset={{ bottom: 'var(--toasts-above, 16px)' }} // in a window of up to 600 pixels
      gap={8}
      expand // another notice must not cover the button of the last one, such as "Undo"
      icons={{
        success: <CircleCheck className="text-success" />,
        error: <CircleAlert className="text-destructive" />,
        warning: <TriangleAlert className="text-warning" />,
        info: <Info className="text-info" />,
      }}
      toastOptions={{ unstyled: true, classNames: { toast: 'ui-toast' } }}
    />,
    document.body,
  );
}
