import { type RefObject, useLayoutEffect, useRef, useState } from 'react';

import { endOf, select } from './edit-commands';
import { isEditorEmpty } from './extract-editor-content';

let carried: Node[] = [];

/**
 * The first message of a conversation changes the screen and so brings a new composer, but only a moment after it was
 * sent. Whoever types on in that moment finds the words again. Call the answer when a message is sent.
 */
export function useCarriedText(
  editorRef: RefObject<HTMLElement | null>,
  isGenerating: boolean,
  change: (edit: (editor: HTMLElement) => void) => void,
): () => void {
  const hasSent = useRef(false);
  const [isBornWithAnswer] = useState(isGenerating);
  const changeRef = useRef(change);

  useLayoutEffect(() => {
    const editor = editorRef.current;
    const typed = isBornWithAnswer ? carried : [];
    if (typed.length > 0) {
      changeRef.current((own) => {
        own.append(...typed);
        select(own, endOf(own));
      });
    }
    carried = [];
    return () => {
      if (editor && hasSent.current && !isEditorEmpty(editor)) carried = [...editor.childNodes];
    };
  }, [editorRef, isBornWithAnswer]);

  return () => {
    hasSent.current = true;
  };
}
