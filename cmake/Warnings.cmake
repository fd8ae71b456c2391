# What our own targets are compiled with. JUCE isn't ours: it builds the same with every preset, so that a sanitizer build
# takes seconds more and not ten minutes.
set(TOVEX_SANITIZE "" CACHE STRING "Sanitizers for our own code, such as address,undefined")

# Our own code compiles without a warning. Exact comparisons and NaN rules decide behaviour, so no option may relax the
# floating-point rules, and fused multiply-adds, which round differently from one machine to the next, stay off.
function(tovex_warnings target)
  if(MSVC)
    target_compile_options(${target} PRIVATE /W4 /fp:precise /utf-8)
  else()
    target_compile_options(${target} PRIVATE -Wall -Wextra -Wshadow -Wconversion -ffp-contract=off)
  endif()
  if(TOVEX_SANITIZE)
    target_compile_options(${target} PRIVATE -fsanitize=${TOVEX_SANITIZE} -fno-sanitize=vptr -fno-omit-frame-pointer -g)
    target_link_options(${target} PUBLIC -fsanitize=${TOVEX_SANITIZE})
  endif()
endfunction()
