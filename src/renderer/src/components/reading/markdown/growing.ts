import { createContext, useContext } from 'react';

/** React context: whether the text is still streaming at the place of a component. */
export const GrowingContext = createContext(false);

export const useIsGrowing = (): boolean => useContext(GrowingContext);
