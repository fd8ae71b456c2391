# Our own code compiles without a warning. Exact comparisons and NaN rules decide behaviour, so no option may relax the
# floating-point rules, and fused multiply-adds, which round differently from one machine to the next, stay off.
function(tovex_warnings target)
  if(MSVC)
    target_compile_options(${target} PRIVATE /W4 /fp:precise /utf-8)
  else()
    target_compile_options(${target} PRIVATE -Wall -Wextra -Wshadow -Wconversion -ffp-contract=off)
  endif()
endfunction()
