import { createContext, useContext } from 'react';

/** Whether more text is still to come at the place where something is drawn. */
export const GrowingContext = createContext(false);

export const useIsGrowing = (): boolean => useContext(GrowingContext);
