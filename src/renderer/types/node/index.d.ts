/** Empty. A package that the page uses would else bring all of Node along: see `tsconfig.json`. */
